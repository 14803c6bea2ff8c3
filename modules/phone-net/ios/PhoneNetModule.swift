import ExpoModulesCore
import NetworkExtension

private func failure(_ code: String, _ reason: String) -> Exception {
  Exception(name: code, description: reason, code: code)
}

public final class PhoneNetModule: Module {
  private struct Socket {
    let fd: Int32
    let source: DispatchSourceRead
  }

  // By ids of our own: the system hands out a closed descriptor again at once.
  private var sockets: [Int: Socket] = [:]
  private var lastId = 0
  // Only this queue touches the sockets.
  private let queue = DispatchQueue(label: "app.phonenet", qos: .userInitiated)
  private var joined: String?

  public func definition() -> ModuleDefinition {
    Name("PhoneNet")
    Events("onDatagram", "onLost")

    AsyncFunction("open") { (port: Int, address: String?) -> [String: Int] in
      try self.open(port, address ?? "0.0.0.0")
    }.runOnQueue(queue)

    AsyncFunction("send") { (socket: Int, host: String, port: Int, base64: String) in
      guard let data = Data(base64Encoded: base64) else { throw failure("ERR_BASE64", "Not Base64") }
      try self.send(socket, host, port, data)
    }.runOnQueue(queue)

    AsyncFunction("burst") { (socket: Int, host: String, port: Int, lengths: [Int], gapMs: Int, promise: Promise) in
      // It sleeps between packets, which no queue that others wait on may do.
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
      let wanted = password.map { NEHotspotConfiguration(ssid: ssid, passphrase: $0, isWEP: false) } ?? NEHotspotConfiguration(ssid: ssid)
      wanted.joinOnce = false
      NEHotspotConfigurationManager.shared.apply(wanted) { error in
        if let error = error as NSError?, error.code != NEHotspotConfigurationError.alreadyAssociated.rawValue {
          promise.reject("ERR_NOT_FOUND", error.localizedDescription)
        } else {
          self.joined = ssid
          self.confirm(ssid, looks: 20, promise)
        }
      }
    }

    // iOS sends traffic for the local network over Wi-Fi by itself.
    AsyncFunction("bindToWifi") {}

    AsyncFunction("leave") {
      if let ssid = self.joined { NEHotspotConfigurationManager.shared.removeConfiguration(forSSID: ssid) }
      self.joined = nil
    }

    OnDestroy {
      self.queue.async {
        self.sockets.values.forEach { $0.source.cancel() }
        self.sockets = [:]
      }
    }
  }

  // iOS reports no error for a network that it could not join, and the name of one that it did join comes late.
  private func confirm(_ ssid: String, looks: Int, _ promise: Promise) {
    NEHotspotNetwork.fetchCurrent { network in
      if network?.ssid == ssid {
        promise.resolve()
      } else if looks > 1 {
        DispatchQueue.main.asyncAfter(deadline: .now() + 0.5) { self.confirm(ssid, looks: looks - 1, promise) }
      } else {
        promise.reject("ERR_NOT_FOUND", "Network not found or refused")
      }
    }
  }

  private func open(_ port: Int, _ on: String) throws -> [String: Int] {
    var address = try Self.address(on, port)
    let fd = socket(AF_INET, SOCK_DGRAM, 0)
    var yes: Int32 = 1
    setsockopt(fd, SOL_SOCKET, SO_BROADCAST, &yes, socklen_t(MemoryLayout<Int32>.size))
    // A send on a socket that the system has taken must fail, not end the app.
    setsockopt(fd, SOL_SOCKET, SO_NOSIGPIPE, &yes, socklen_t(MemoryLayout<Int32>.size))
    var size = socklen_t(MemoryLayout<sockaddr_in>.size)
    let bound = withUnsafeMutablePointer(to: &address) {
      $0.withMemoryRebound(to: sockaddr.self, capacity: 1) { bind(fd, $0, size) == 0 && getsockname(fd, $0, &size) == 0 }
    }
    guard fd >= 0, bound else {
      let reason = String(cString: strerror(errno))
      Darwin.close(fd)
      throw failure("ERR_BIND", reason)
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
    guard let fd = sockets[id]?.fd else { throw failure("ERR_CLOSED", "Socket \(id) is closed") }
    var to = try Self.address(host, port)
    let sent = data.withUnsafeBytes { bytes in
      withUnsafePointer(to: &to) {
        $0.withMemoryRebound(to: sockaddr.self, capacity: 1) {
          sendto(fd, bytes.baseAddress, bytes.count, 0, $0, socklen_t(MemoryLayout<sockaddr_in>.size))
        }
      }
    }
    if sent >= 0 { return }
    let code = errno
    if [EPIPE, ENOTCONN, EBADF].contains(code) { lose(id) }
    throw failure("ERR_SEND", String(cString: strerror(code)))
  }

  private func lose(_ id: Int) {
    guard let dead = sockets.removeValue(forKey: id) else { return }
    dead.source.cancel()
    sendEvent("onLost", ["socket": id])
  }

  private func receive(_ id: Int, _ fd: Int32) {
    var buffer = [UInt8](repeating: 0, count: 65535)
    var from = sockaddr_in()
    var size = socklen_t(MemoryLayout<sockaddr_in>.size)
    let count = withUnsafeMutablePointer(to: &from) {
      $0.withMemoryRebound(to: sockaddr.self, capacity: 1) { recvfrom(fd, &buffer, buffer.count, 0, $0, &size) }
    }
    // iOS takes the sockets of an app that sleeps; such a one would report without end.
    guard count >= 0, size > 0 else {
      lose(id)
      return
    }
    sendEvent("onDatagram", [
      "socket": id,
      "host": String(cString: inet_ntoa(from.sin_addr)),
      "port": Int(UInt16(bigEndian: from.sin_port)),
      "base64": Data(buffer.prefix(count)).base64EncodedString(),
    ])
  }

  // Devices name these. `inet_addr` would make everybody's address of one that it can't read.
  private static func address(_ host: String, _ port: Int) throws -> sockaddr_in {
    var a = sockaddr_in()
    guard let number = UInt16(exactly: port), inet_pton(AF_INET, host, &a.sin_addr) == 1 else {
      throw failure("ERR_ADDRESS", "No address: \(host):\(port)")
    }
    a.sin_len = UInt8(MemoryLayout<sockaddr_in>.size)
    a.sin_family = sa_family_t(AF_INET)
    a.sin_port = number.bigEndian
    return a
  }
}
