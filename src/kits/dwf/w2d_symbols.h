/*
 * Records objects and replays them, scaled and moved, at each marker point. Add wraps a copy of an
 * object in a function that still knows its type, so replaying reaches the right overload of the
 * handler. Draw calls these functions in recorded order for every point, and Move adjusts
 * whichever coordinates the type has.
 */
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "kits/dwf/w2d_reader.h"
#include "platform/rounding.h"

/// A small drawing within a stream that stands wherever its markers are.
class W2dSymbol {
public:
    int32_t scale = 1;

    template <class Object>
    void Add(const Object& object) {
        m_objects.push_back([object](const Place& place, W2dHandler& handler) {
            // Moves a fresh copy, since the recorded object serves every later marker too.
            Object moved = object;
            Move(moved, place);
            handler.On(moved);
        });
    }
    void Draw(std::span<const W2dPoint> points, int32_t size, W2dHandler& handler) const {
        for (const W2dPoint& point : points)
            for (const auto& draw : m_objects) {
                if (handler.stop) return;
                // Size 30 at scale 10 gives factor 3, so (5, 2) at a marker on (100, 100) lands on
                // (115, 106). A scale of 0 counts as factor 1.
                draw({point, scale ? static_cast<double>(size) / scale : 1}, handler);
            }
    }

private:
    struct Place {
        W2dPoint origin;
        double factor;
        double Length(double length) const { return length * factor; }
        void Move(W2dPoint& point) const {
            point = {RoundToInt(origin.x + Length(point.x)), RoundToInt(origin.y + Length(point.y))};
        }
    };

    // The first branch whose field exists applies; an object with none of them is replayed as it
    // is.
    static void Move(auto& object, const Place& place) {
        if constexpr (requires { object.points; }) {
            for (W2dPoint& point : object.points) place.Move(point);
        } else if constexpr (requires { object.centre; }) {
            place.Move(object.centre);
            object.major = static_cast<uint32_t>(RoundToInt(place.Length(object.major)));
            object.minor = static_cast<uint32_t>(RoundToInt(place.Length(object.minor)));
        } else if constexpr (requires { object.position; }) {
            place.Move(object.position);
            if (object.bounds)
                for (W2dPoint& corner : *object.bounds) place.Move(corner);
        } else if constexpr (requires { object.columns; }) {
            place.Move(object.low), place.Move(object.high);
        }
    }

    std::vector<std::function<void(const Place&, W2dHandler&)>> m_objects;
};
