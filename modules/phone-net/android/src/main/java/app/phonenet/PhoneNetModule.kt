package app.phonenet

import android.content.Context
import android.net.ConnectivityManager
import android.net.Network
import android.net.NetworkCapabilities
import android.net.NetworkRequest
import android.net.wifi.WifiNetworkSpecifier
import android.os.Build
import android.util.Base64
import expo.modules.kotlin.Promise
import expo.modules.kotlin.exception.CodedException
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import java.net.DatagramPacket
import java.net.DatagramSocket
import java.net.InetAddress
import java.net.SocketException
import java.util.concurrent.ConcurrentHashMap
import java.util.concurrent.atomic.AtomicBoolean
import java.util.concurrent.atomic.AtomicInteger
import kotlin.concurrent.thread

class PhoneNetModule : Module() {
  private val sockets = ConcurrentHashMap<Int, DatagramSocket>()
  private val lastId = AtomicInteger()
  private var callback: ConnectivityManager.NetworkCallback? = null
  private val manager: ConnectivityManager
    get() = appContext.reactContext!!.getSystemService(Context.CONNECTIVITY_SERVICE) as ConnectivityManager

  override fun definition() = ModuleDefinition {
    Name("PhoneNet")
    Events("onDatagram")

    AsyncFunction("open") { port: Int, address: String? ->
      val socket = DatagramSocket(port, address?.let { InetAddress.getByName(it) }).apply { broadcast = true }
      val id = lastId.incrementAndGet()
      sockets[id] = socket
      thread(isDaemon = true) { receive(id, socket) }
      mapOf("socket" to id, "port" to socket.localPort)
    }

    AsyncFunction("send") { id: Int, host: String, port: Int, base64: String ->
      val bytes = Base64.decode(base64, Base64.NO_WRAP)
      socket(id).send(DatagramPacket(bytes, bytes.size, InetAddress.getByName(host), port))
    }

    AsyncFunction("burst") { id: Int, host: String, port: Int, lengths: List<Int>, gapMs: Int ->
      val to = InetAddress.getByName(host)
      for (length in lengths) {
        socket(id).send(DatagramPacket(ByteArray(length) { '1'.code.toByte() }, length, to, port))
        Thread.sleep(gapMs.toLong())
      }
    }

    Function("close") { id: Int ->
      sockets.remove(id)?.close()
    }

    AsyncFunction("join") { ssid: String, password: String?, promise: Promise ->
      if (Build.VERSION.SDK_INT < Build.VERSION_CODES.Q) {
        throw CodedException("ERR_OLD", "Joining a network needs Android 10", null)
      }
      val specifier = WifiNetworkSpecifier.Builder().setSsid(ssid)
      if (password != null) specifier.setWpa2Passphrase(password)
      val request = wifi().setNetworkSpecifier(specifier.build()).build()
      use(request, promise)
    }

    AsyncFunction("bindToWifi") { promise: Promise ->
      use(wifi().build(), promise)
    }

    AsyncFunction("leave") {
      release()
    }

    OnDestroy {
      sockets.values.forEach { it.close() }
      release()
    }
  }

  private fun socket(id: Int): DatagramSocket =
    sockets[id] ?: throw CodedException("ERR_CLOSED", "Socket $id is closed", null)

  private fun receive(id: Int, socket: DatagramSocket) {
    val buffer = ByteArray(65535)
    try {
      while (true) {
        val packet = DatagramPacket(buffer, buffer.size)
        socket.receive(packet)
        val base64 = Base64.encodeToString(packet.data, 0, packet.length, Base64.NO_WRAP)
        sendEvent("onDatagram", mapOf("socket" to id, "host" to packet.address.hostAddress, "port" to packet.port, "base64" to base64))
      }
    } catch (_: SocketException) {
      sockets.remove(id)
    }
  }

  // A module's own hotspot has no internet, and Android would leave it without this.
  private fun wifi() = NetworkRequest.Builder()
    .addTransportType(NetworkCapabilities.TRANSPORT_WIFI)
    .removeCapability(NetworkCapabilities.NET_CAPABILITY_INTERNET)

  private fun use(request: NetworkRequest, promise: Promise) {
    release()
    val found = object : ConnectivityManager.NetworkCallback() {
      private val open = AtomicBoolean(true)
      override fun onAvailable(network: Network) {
        if (callback !== this) return
        manager.bindProcessToNetwork(network)
        if (open.getAndSet(false)) promise.resolve(null)
      }
      override fun onUnavailable() {
        if (open.getAndSet(false)) promise.reject("ERR_NOT_FOUND", "Network not found or refused", null)
      }
      override fun onLost(network: Network) {
        manager.bindProcessToNetwork(null)
      }
    }
    callback = found
    manager.requestNetwork(request, found, 30_000)
  }

  private fun release() {
    val held = callback ?: return
    callback = null
    manager.unregisterNetworkCallback(held)
    manager.bindProcessToNetwork(null)
    // Whoever still waits for the network is told.
    held.onUnavailable()
  }
}
