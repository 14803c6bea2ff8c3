import ExpoModulesCore
import NetworkExtension

private func makeException(_ code: String, _ reason: String) -> Exception {
  Exception(name: code, description: reason, code: code)
}

public final class PhoneNetModule: Module {
  private struct Socket {
    let fd: Int32
    let source: DispatchSourceRead
  }

  // The keys are not the file descriptors, because the system reuses the descriptor of a closed socket at once.
  private var sockets: [Int: Socket] = [:]
  private var lastId = 0
  // All code that uses `sockets` runs on this queue.
  private let queue = DispatchQueue(label: "app.phonenet", qos: .userInitiated)
  private var joinedSsid: String?

  public func definition() -> ModuleDefinition {
    Name("PhoneNet")
    Events("onDatagram", "onLost")

    AsyncFunction("open") { (port: Int, address: String?) -> [String: Int] in
      try self.open(port, address ?? "0.0.0.0")
    }.runOnQueue(queue)

    AsyncFunction("send") { (socket: Int, host: String, port: Int, base64: String) in
      guard let data = Data(base64Encoded: base64) else { throw makeException("ERR_BASE64", "Not Base64") }
      try self.send(socket, host, port, data)
    }.runOnQueue(queue)

    AsyncFunction("burst") { (socket: Int, host: String, port: Int, lengths: [Int], gapMs: Int, promise: Promise) in
      // Use a separate thread, because sleeping between the packets would block the queue.
      Thread.detachNewThread {
        do {
          for length in lengths {
            try self.queue.sync { try self.send(socket, host, port, Data(repeating: 0x31, count: length)) }
            usleep(UInt32(gapMs * 1000))
          }
          promise.resolve()
        } catch {
          promise.reject(error)
        }
      }
    }

    Function("close") { (socket: Int) in
      self.queue.async { self.sockets.removeValue(forKey: socket)?.source.cancel() }
    }

    AsyncFunction("join") { (ssid: String, password: String?, promise: Promise) in
      let configuration = password.map { NEHotspotConfiguration(ssid: ssid, passphrase: $0, isWEP: false) } ?? NEHotspotConfiguration(ssid: ssid)
      configuration.joinOnce = false
      NEHotspotConfigurationManager.shared.apply(configuration) { error in
        if let error = error as NSError?, error.code != NEHotspotConfigurationError.alreadyAssociated.rawValue {
          promise.reject("ERR_NOT_FOUND", error.localizedDescription)
        } else {
          self.joinedSsid = ssid
          self.waitUntilJoined(ssid, attempts: 20, promise)
        }
      }
    }

    // Nothing to do: iOS sends traffic for the local network over Wi-Fi by itself.
    AsyncFunction("bindToWifi") {}

    AsyncFunction("leave") {
      if let ssid = self.joinedSsid { NEHotspotConfigurationManager.shared.removeConfiguration(forSSID: ssid) }
      self.joinedSsid = nil
    }

    OnDestroy {
      self.queue.async {
        self.sockets.values.forEach { $0.source.cancel() }
        self.sockets = [:]
      }
    }
  }

  // Waits until iOS reports the name of the joined network, which takes a moment. This is needed because iOS reports no
  // error when it could not join.
  private func waitUntilJoined(_ ssid: String, attempts: Int, _ promise: Promise) {
    NEHotspotNetwork.fetchCurrent { network in
      if network?.ssid == ssid {
        promise.resolve()
      } else if attempts > 1 {
        DispatchQueue.main.asyncAfter(deadline: .now() + 0.5) { self.waitUntilJoined(ssid, attempts: attempts - 1, promise) }
      } else {
        promise.reject("ERR_NOT_FOUND", "Network not found or refused")
      }
    }
  }

  private func open(_ port: Int, _ on: String) throws -> [String: Int] {
    var address = try Self.makeAddress(on, port)
    let fd = socket(AF_INET, SOCK_DGRAM, 0)
    var yes: Int32 = 1
    setsockopt(fd, SOL_SOCKET, SO_BROADCAST, &yes, socklen_t(MemoryLayout<Int32>.size))
    // Sending on a socket that the system has closed must fail instead of ending the app.
    setsockopt(fd, SOL_SOCKET, SO_NOSIGPIPE, &yes, socklen_t(MemoryLayout<Int32>.size))
    var size = socklen_t(MemoryLayout<sockaddr_in>.size)
    let bound = withUnsafeMutablePointer(to: &address) {
      $0.withMemoryRebound(to: sockaddr.self, capacity: 1) { bind(fd, $0, size) == 0 && getsockname(fd, $0, &size) == 0 }
    }
    guard fd >= 0, bound else {
      let reason = String(cString: strerror(errno))
      Darwin.close(fd)
      throw makeException("ERR_BIND", reason)
    }
    lastId += 1
    let id = lastId
    let source = DispatchSource.makeReadSource(fileDescriptor: fd, queue: queue)
    source.setEventHandler { [weak self] in self?.receive(id, fd) }
    source.setCancelHandler { Darwin.close(fd) }
    source.resume()
    sockets[id] = Socket(fd: fd, source: source)
    return ["socket": id, "port": Int(UInt16(bigEndian: address.sin_port))]
  }

  private func send(_ id: Int, _ host: String, _ port: Int, _ data: Data) throws {
    guard let fd = sockets[id]?.fd else { throw makeException("ERR_CLOSED", "Socket \(id) is closed") }
    var to = try Self.makeAddress(host, port)
    let sent = data.withUnsafeBytes { bytes in
      withUnsafePointer(to: &to) {
        $0.withMemoryRebound(to: sockaddr.self, capacity: 1) {
          sendto(fd, bytes.baseAddress, bytes.count, 0, $0, socklen_t(MemoryLayout<sockaddr_in>.size))
        }
      }
    }
    if sent >= 0 { return }
    let code = errno
    if [EPIPE, ENOTCONN, EBADF].contains(code) { handleLostSocket(id) }
    throw makeException("ERR_SEND", String(cString: strerror(code)))
  }

  private func handleLostSocket(_ id: Int) {
    guard let lostSocket = sockets.removeValue(forKey: id) else { return }
    lostSocket.source.cancel()
    sendEvent("onLost", ["socket": id])
  }

  private func receive(_ id: Int, _ fd: Int32) {
    var buffer = [UInt8](repeating: 0, count: 65535)
    var from = sockaddr_in()
    var size = socklen_t(MemoryLayout<sockaddr_in>.size)
    let count = withUnsafeMutablePointer(to: &from) {
      $0.withMemoryRebound(to: sockaddr.self, capacity: 1) { recvfrom(fd, &buffer, buffer.count, 0, $0, &size) }
    }
    // iOS closes the sockets of a suspended app. This handler would then run again and again.
    guard count >= 0, size > 0 else {
      handleLostSocket(id)
      return
    }
    sendEvent("onDatagram", [
      "socket": id,
      "host": String(cString: inet_ntoa(from.sin_addr)),
      "port": Int(UInt16(bigEndian: from.sin_port)),
      "base64": Data(buffer.prefix(count)).base64EncodedString(),
    ])
  }

  // Devices report these addresses, so they can be invalid. `inet_addr` would turn an invalid one into the broadcast
  // address.
  private static func makeAddress(_ host: String, _ port: Int) throws -> sockaddr_in {
    var address = sockaddr_in()
    guard let portNumber = UInt16(exactly: port), inet_pton(AF_INET, host, &address.sin_addr) == 1 else {
      throw makeException("ERR_ADDRESS", "No address: \(host):\(port)")
    }
    address.sin_len = UInt8(MemoryLayout<sockaddr_in>.size)
    address.sin_family = sa_family_t(AF_INET)
    address.sin_port = portNumber.bigEndian
    return address
  }
}
