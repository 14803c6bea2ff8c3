import ExpoModulesCore
import NetworkExtension

public final class PhoneNetModule: Module {
  private var sockets: [Int32: DispatchSourceRead] = [:]
  private let queue = DispatchQueue(label: "app.phonenet")
  private var joined: String?

  public func definition() -> ModuleDefinition {
    Name("PhoneNet")
    Events("onDatagram")

    AsyncFunction("open") { (port: Int, address: String?) -> [String: Int] in
      try self.open(port, address ?? "0.0.0.0")
    }.runOnQueue(queue)

    AsyncFunction("send") { (socket: Int, host: String, port: Int, base64: String) in
      guard let data = Data(base64Encoded: base64) else { throw Exception(name: "ERR_BASE64", description: "Not Base64") }
      guard self.sockets[Int32(socket)] != nil else { throw Exception(name: "ERR_CLOSED", description: "Socket \(socket) is closed") }
      try self.send(Int32(socket), host, port, data)
    }.runOnQueue(queue)

    AsyncFunction("burst") { (socket: Int, host: String, port: Int, lengths: [Int], gapMs: Int) in
      for length in lengths {
        try self.send(Int32(socket), host, port, Data(repeating: 0x31, count: length))
        usleep(UInt32(gapMs * 1000))
      }
    }

    Function("close") { (socket: Int) in
      self.queue.async { self.sockets.removeValue(forKey: Int32(socket))?.cancel() }
    }

    AsyncFunction("join") { (ssid: String, password: String?, promise: Promise) in
      let wanted = password.map { NEHotspotConfiguration(ssid: ssid, passphrase: $0, isWEP: false) } ?? NEHotspotConfiguration(ssid: ssid)
      wanted.joinOnce = false
      NEHotspotConfigurationManager.shared.apply(wanted) { error in
        if let error = error as NSError?, error.code != NEHotspotConfigurationError.alreadyAssociated.rawValue {
          promise.reject("ERR_NOT_FOUND", error.localizedDescription)
        } else {
          self.joined = ssid
          promise.resolve()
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
      self.sockets.values.forEach { $0.cancel() }
    }
  }

  private func open(_ port: Int, _ on: String) throws -> [String: Int] {
    let fd = socket(AF_INET, SOCK_DGRAM, 0)
    var yes: Int32 = 1
    setsockopt(fd, SOL_SOCKET, SO_BROADCAST, &yes, socklen_t(MemoryLayout<Int32>.size))
    var address = Self.address(on, port)
    var size = socklen_t(MemoryLayout<sockaddr_in>.size)
    let bound = withUnsafeMutablePointer(to: &address) {
      $0.withMemoryRebound(to: sockaddr.self, capacity: 1) { bind(fd, $0, size) == 0 && getsockname(fd, $0, &size) == 0 }
    }
    guard fd >= 0, bound else {
      let reason = String(cString: strerror(errno))
      Darwin.close(fd)
      throw Exception(name: "ERR_BIND", description: reason)
    }
    let source = DispatchSource.makeReadSource(fileDescriptor: fd, queue: queue)
    source.setEventHandler { [weak self] in self?.receive(fd) }
    source.setCancelHandler { Darwin.close(fd) }
    source.resume()
    sockets[fd] = source
    return ["socket": Int(fd), "port": Int(UInt16(bigEndian: address.sin_port))]
  }

  private func send(_ fd: Int32, _ host: String, _ port: Int, _ data: Data) throws {
    var to = Self.address(host, port)
    let sent = data.withUnsafeBytes { bytes in
      withUnsafePointer(to: &to) {
        $0.withMemoryRebound(to: sockaddr.self, capacity: 1) {
          sendto(fd, bytes.baseAddress, bytes.count, 0, $0, socklen_t(MemoryLayout<sockaddr_in>.size))
        }
      }
    }
    if sent < 0 { throw Exception(name: "ERR_SEND", description: String(cString: strerror(errno))) }
  }

  private func receive(_ fd: Int32) {
    var buffer = [UInt8](repeating: 0, count: 65535)
    var from = sockaddr_in()
    var size = socklen_t(MemoryLayout<sockaddr_in>.size)
    let count = withUnsafeMutablePointer(to: &from) {
      $0.withMemoryRebound(to: sockaddr.self, capacity: 1) { recvfrom(fd, &buffer, buffer.count, 0, $0, &size) }
    }
    // iOS takes the sockets of an app that sleeps; such a one would report without end.
    guard count >= 0, size > 0 else {
      sockets.removeValue(forKey: fd)?.cancel()
      return
    }
    sendEvent("onDatagram", [
      "socket": Int(fd),
      "host": String(cString: inet_ntoa(from.sin_addr)),
      "port": Int(UInt16(bigEndian: from.sin_port)),
      "base64": Data(buffer.prefix(count)).base64EncodedString(),
    ])
  }

  private static func address(_ host: String, _ port: Int) -> sockaddr_in {
    var a = sockaddr_in()
    a.sin_len = UInt8(MemoryLayout<sockaddr_in>.size)
    a.sin_family = sa_family_t(AF_INET)
    a.sin_port = UInt16(port).bigEndian
    a.sin_addr.s_addr = inet_addr(host)
    return a
  }
}
