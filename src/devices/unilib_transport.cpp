#include "devices/unilib_transport.h"

#include <algorithm>
#include <chrono>

#include "platform/log_file.h"
#include "platform/tcp.h"

namespace {

using std::chrono::milliseconds;

constexpr int kDone = 1, kNotConnected = 10057;

struct Connection {
    TcpSocket socket;
    milliseconds sendLimit, receiveLimit;
};
Connection* At(UnilibSocket socket) { return reinterpret_cast<Connection*>(socket); }

milliseconds LimitOf(int tenths) { return tenths > 0 ? milliseconds(tenths) * 100 : std::chrono::seconds(30); }

int Failed(const char* step, int error) {
    TraceLog("%s failed with error: %d", step, error);
    return error;
}

}  // namespace

int fnCbIO_Connect(UnilibSocket* socket, const char* address, int port, int, int sendTimeout, int receiveTimeout) {
    auto* const connection = new Connection{{}, LimitOf(sendTimeout), LimitOf(receiveTimeout)};
    *socket = reinterpret_cast<UnilibSocket>(connection);  // the library closes it, after a failure too
    const milliseconds limit = std::min<milliseconds>(connection->sendLimit, std::chrono::seconds(5));
    return connection->socket.Connect(address, port, limit) ? kDone : Failed("connect", connection->socket.LastError());
}

int fnCbIO_Close(UnilibSocket* socket) {
    delete At(*socket);
    *socket = 0;
    return kDone;
}

int fnCbIO_Send(UnilibSocket socket, const char* data, int, int length) {
    Connection* const connection = At(socket);
    if (connection == nullptr || length < 0) return Failed("send!", kNotConnected);
    connection->socket.SetSilenceLimit(connection->sendLimit);
    return connection->socket.Send({data, static_cast<size_t>(length)})
               ? kDone
               : Failed("send!", connection->socket.LastError());
}

int fnCbIO_Recv(UnilibSocket socket, char* buffer, int size, int* received) {
    *received = 0;
    Connection* const connection = At(socket);
    if (connection == nullptr || size < 0) return Failed("recv", kNotConnected);
    connection->socket.SetSilenceLimit(connection->receiveLimit);
    const int64_t count = connection->socket.Receive({buffer, static_cast<size_t>(size)});
    if (count < 0) return Failed("recv", connection->socket.LastError());
    *received = static_cast<int>(count);
    return kDone;
}
