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
  private var wish: Wish? = null
  private val manager: ConnectivityManager
    get() = appContext.reactContext!!.getSystemService(Context.CONNECTIVITY_SERVICE) as ConnectivityManager

  // Without it the Wi-Fi chip drops what is sent to all. It costs power, so it is held only while a socket is open.
  private val broadcasts by lazy {
    val wifi = appContext.reactContext!!.applicationContext.getSystemService(Context.WIFI_SERVICE) as WifiManager
    wifi.createMulticastLock("phone-net")
  }

  override fun definition() = ModuleDefinition {
    Name("PhoneNet")
    Events("onDatagram", "onLost")

    AsyncFunction("open") { port: Int, address: String? ->
      val socket = DatagramSocket(port, address?.let { InetAddress.getByName(it) }).apply { broadcast = true }
      val id = lastId.incrementAndGet()
      sockets[id] = socket
      broadcasts.acquire()
      thread(isDaemon = true) { receive(id, socket) }
      mapOf("socket" to id, "port" to socket.localPort)
    }

    AsyncFunction("send") { id: Int, host: String, port: Int, base64: String ->
      val bytes = Base64.decode(base64, Base64.NO_WRAP)
      socket(id).send(DatagramPacket(bytes, bytes.size, InetAddress.getByName(host), port))
    }

    // On a thread of its own: all modules share the one that this is called on.
    AsyncFunction("burst") { id: Int, host: String, port: Int, lengths: List<Int>, gapMs: Int, promise: Promise ->
      val socket = socket(id)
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
      val request = wifi().setNetworkSpecifier(specifier.build()).build()
      // The user reads the system's question meanwhile.
      use(request, 60_000, promise)
    }

    AsyncFunction("bindToWifi") { promise: Promise ->
      use(wifi().build(), 30_000, promise)
    }

    AsyncFunction("leave") {
      release()
    }

    OnDestroy {
      sockets.keys.forEach { sockets.remove(it)?.close() }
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
    } catch (_: IOException) {
      // A socket that the app has closed is no longer listed.
      sockets.remove(id)?.let {
        it.close()
        sendEvent("onLost", mapOf("socket" to id))
      }
    } finally {
      broadcasts.release()
    }
  }

  // A module's own hotspot has no internet, and Android would leave it without this.
  private fun wifi() = NetworkRequest.Builder()
    .addTransportType(NetworkCapabilities.TRANSPORT_WIFI)
    .removeCapability(NetworkCapabilities.NET_CAPABILITY_INTERNET)

  /** One request for a network, and who waits for it. */
  private inner class Wish(private val promise: Promise) : ConnectivityManager.NetworkCallback() {
    private val waiting = AtomicBoolean(true)

    override fun onAvailable(network: Network) {
      if (bind(this, network) && waiting.getAndSet(false)) promise.resolve(null)
    }

    override fun onUnavailable() {
      fail()
    }

    override fun onLost(network: Network) {
      bind(this, null)
    }

    /** Tells whether somebody was still waiting. */
    fun fail(): Boolean {
      val waited = waiting.getAndSet(false)
      if (waited) promise.reject("ERR_NOT_FOUND", "Network not found or refused", null)
      return waited
    }
  }

  @Synchronized
  private fun use(request: NetworkRequest, patienceMs: Long, promise: Promise) {
    release()
    val mine = Wish(promise)
    manager.requestNetwork(request, mine)
    wish = mine
    // The system's own time-out for a request came only with Android 8.
    Handler(Looper.getMainLooper()).postDelayed({ giveUp(mine) }, patienceMs)
  }

  /** The system calls back on a thread of its own: a request that is given up just then must not leave the app bound. */
  @Synchronized
  private fun bind(by: Wish, network: Network?): Boolean {
    if (wish !== by) return false
    manager.bindProcessToNetwork(network)
    return true
  }

  @Synchronized
  private fun giveUp(late: Wish) {
    if (late.fail() && wish === late) release()
  }

  @Synchronized
  private fun release() {
    val held = wish ?: return
    wish = null
    // The system has already dropped a request that it refused.
    runCatching { manager.unregisterNetworkCallback(held) }
    manager.bindProcessToNetwork(null)
    held.fail()
  }
}
