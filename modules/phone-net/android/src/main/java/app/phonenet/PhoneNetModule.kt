package app.phonenet

import android.content.Context
import android.net.ConnectivityManager
import android.net.Network
import android.net.NetworkCapabilities
import android.net.NetworkRequest
import android.net.wifi.WifiManager
import android.net.wifi.WifiNetworkSpecifier
import android.os.Build
import android.os.Handler
import android.os.Looper
import android.util.Base64
import expo.modules.kotlin.Promise
import expo.modules.kotlin.exception.CodedException
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import java.io.IOException
import java.net.DatagramPacket
import java.net.DatagramSocket
import java.net.InetAddress
import java.util.concurrent.ConcurrentHashMap
import java.util.concurrent.atomic.AtomicBoolean
import java.util.concurrent.atomic.AtomicInteger
import kotlin.concurrent.thread

class PhoneNetModule : Module() {
  private val sockets = ConcurrentHashMap<Int, DatagramSocket>()
  private val lastId = AtomicInteger()
  private var currentRequest: PendingRequest? = null
  private val manager: ConnectivityManager
    get() = appContext.reactContext!!.getSystemService(Context.CONNECTIVITY_SERVICE) as ConnectivityManager

  // Without this lock, the Wi-Fi chip drops broadcasts. The lock costs power, so only sockets that can receive broadcasts
  // hold it.
  private val multicastLock by lazy {
    val wifi = appContext.reactContext!!.applicationContext.getSystemService(Context.WIFI_SERVICE) as WifiManager
    wifi.createMulticastLock("phone-net")
  }

  override fun definition() = ModuleDefinition {
    Name("PhoneNet")
    Events("onDatagram", "onLost")

    AsyncFunction("open") { port: Int, address: String? ->
      val ownAddress = address?.let { InetAddress.getByName(it) }
      val socket = DatagramSocket(port, ownAddress).apply { broadcast = true }
      bindToNetwork(socket, ownAddress)
      val id = lastId.incrementAndGet()
      sockets[id] = socket
      val lock = if (ownAddress == null) multicastLock else null
      lock?.acquire()
      thread(isDaemon = true) {
        receiveDatagrams(id, socket)
        lock?.release()
      }
      mapOf("socket" to id, "port" to socket.localPort)
    }

    AsyncFunction("send") { id: Int, host: String, port: Int, base64: String ->
      val bytes = Base64.decode(base64, Base64.NO_WRAP)
      findSocket(id).send(DatagramPacket(bytes, bytes.size, InetAddress.getByName(host), port))
    }

    // Use a separate thread, because all modules share the one on which this function runs.
    AsyncFunction("burst") { id: Int, host: String, port: Int, lengths: List<Int>, gapMs: Int, promise: Promise ->
      val socket = findSocket(id)
      thread(isDaemon = true) {
        try {
          val to = InetAddress.getByName(host)
          for (length in lengths) {
            socket.send(DatagramPacket(ByteArray(length) { '1'.code.toByte() }, length, to, port))
            Thread.sleep(gapMs.toLong())
          }
          promise.resolve(null)
        } catch (error: Exception) {
          promise.reject(if (socket.isClosed) "ERR_CLOSED" else "ERR_SEND", error.message, error)
        }
      }
      Unit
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
      val request = wifiRequest().setNetworkSpecifier(specifier.build()).build()
      // The timeout includes the time that the user needs to answer the system's question.
      requestNetwork(request, 60_000, promise)
    }

    AsyncFunction("bindToWifi") { promise: Promise ->
      requestNetwork(wifiRequest().build(), 30_000, promise)
    }

    AsyncFunction("leave") {
      releaseNetwork()
    }

    OnDestroy {
      sockets.keys.forEach { sockets.remove(it)?.close() }
      releaseNetwork()
    }
  }

  /**
   * Keeps the socket's datagrams in the local network. By default, they would leave over mobile data while the Wi-Fi has no
   * internet access. When the phone leaves this network, all further datagrams fail, even if it joins the same Wi-Fi again.
   */
  private fun bindToNetwork(socket: DatagramSocket, ownAddress: InetAddress?) {
    // Some VPNs don't allow this. The socket then sends over the default network.
    runCatching { findLocalNetwork(ownAddress)?.bindSocket(socket) }
  }

  /**
   * Returns the network in which the phone has this address. Without an address, returns the Wi-Fi, or `null` if it already
   * is the default network.
   */
  @Suppress("DEPRECATION") // The replacement of `allNetworks` answers only later.
  private fun findLocalNetwork(ownAddress: InetAddress?): Network? {
    val networks = manager.allNetworks
    if (ownAddress != null) {
      return networks.find { network ->
        manager.getLinkProperties(network)?.linkAddresses.orEmpty().any { it.address == ownAddress }
      }
    }
    fun isWifi(network: Network?) =
      manager.getNetworkCapabilities(network)?.hasTransport(NetworkCapabilities.TRANSPORT_WIFI) == true
    return if (isWifi(manager.activeNetwork)) null else networks.find { isWifi(it) }
  }

  private fun findSocket(id: Int): DatagramSocket =
    sockets[id] ?: throw CodedException("ERR_CLOSED", "Socket $id is closed", null)

  private fun receiveDatagrams(id: Int, socket: DatagramSocket) {
    val buffer = ByteArray(65535)
    try {
      while (true) {
        val packet = DatagramPacket(buffer, buffer.size)
        socket.receive(packet)
        val base64 = Base64.encodeToString(packet.data, 0, packet.length, Base64.NO_WRAP)
        sendEvent("onDatagram", mapOf("socket" to id, "host" to packet.address.hostAddress, "port" to packet.port, "base64" to base64))
      }
    } catch (_: IOException) {
      // If the app itself closed the socket, the map no longer contains it.
      sockets.remove(id)?.let {
        it.close()
        sendEvent("onLost", mapOf("socket" to id))
      }
    }
  }

  // A module's own hotspot has no internet access, and by default, Android requests only networks that have it.
  private fun wifiRequest() = NetworkRequest.Builder()
    .addTransportType(NetworkCapabilities.TRANSPORT_WIFI)
    .removeCapability(NetworkCapabilities.NET_CAPABILITY_INTERNET)

  /** A request for a network, with the promise to settle once the system has answered. */
  private inner class PendingRequest(private val promise: Promise) : ConnectivityManager.NetworkCallback() {
    private val isPending = AtomicBoolean(true)

    override fun onAvailable(network: Network) {
      if (bindIfCurrent(this, network) && isPending.getAndSet(false)) promise.resolve(null)
    }

    override fun onUnavailable() {
      rejectIfPending()
    }

    override fun onLost(network: Network) {
      bindIfCurrent(this, null)
    }

    /** Returns false if the promise was already settled. */
    fun rejectIfPending(): Boolean {
      val wasPending = isPending.getAndSet(false)
      if (wasPending) promise.reject("ERR_NOT_FOUND", "Network not found or refused", null)
      return wasPending
    }
  }

  @Synchronized
  private fun requestNetwork(request: NetworkRequest, timeoutMs: Long, promise: Promise) {
    releaseNetwork()
    val newRequest = PendingRequest(promise)
    manager.requestNetwork(request, newRequest)
    currentRequest = newRequest
    // `requestNetwork` has a timeout of its own only since Android 8.
    Handler(Looper.getMainLooper()).postDelayed({ onTimeout(newRequest) }, timeoutMs)
  }

  /**
   * Sends all traffic of the app over `network`, or over the phone's default network again if it is `null`. Does
   * nothing if the request is no longer the current one: the system calls back on another thread, maybe just after a
   * release.
   */
  @Synchronized
  private fun bindIfCurrent(request: PendingRequest, network: Network?): Boolean {
    if (currentRequest !== request) return false
    manager.bindProcessToNetwork(network)
    return true
  }

  @Synchronized
  private fun onTimeout(request: PendingRequest) {
    if (request.rejectIfPending() && currentRequest === request) releaseNetwork()
  }

  @Synchronized
  private fun releaseNetwork() {
    val oldRequest = currentRequest ?: return
    currentRequest = null
    // Fails if the system has already removed a request that it refused.
    runCatching { manager.unregisterNetworkCallback(oldRequest) }
    manager.bindProcessToNetwork(null)
    oldRequest.rejectIfPending()
  }
}
