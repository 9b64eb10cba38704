#pragma once

#include <cstdint>

// The connections of HP's status library: it calls these functions, on whatever thread it uses. They answer 1 or the
// number of the socket's error (platform/tcp.h).

/// An open connection; 0: none.
using UnilibSocket = intptr_t;

/// The time-outs are tenths of a second.
int fnCbIO_Connect(UnilibSocket* socket, const char* address, int port, int ignored, int sendTimeout,
                   int receiveTimeout);
int fnCbIO_Close(UnilibSocket* socket);
int fnCbIO_Send(UnilibSocket socket, const char* data, int ignored, int length);
/// 0 bytes received: the printer has closed the connection.
int fnCbIO_Recv(UnilibSocket socket, char* buffer, int size, int* received);
