package app.phonenet

import android.app.Application
import android.content.Context
import android.os.SystemClock
import com.facebook.react.modules.network.OkHttpClientProvider
import com.facebook.react.modules.websocket.WebSocketModule
import expo.modules.core.interfaces.ApplicationLifecycleListener
import expo.modules.core.interfaces.Package
import java.io.IOException
import java.net.ProtocolException
import java.util.concurrent.TimeUnit
import okhttp3.Interceptor
import okhttp3.Response

/** Configures the HTTP client when the app starts. Expo finds this class by its name and its import of `Package`. */
class PhoneNetPackage : Package {
  override fun createApplicationLifecycleListeners(context: Context?): List<ApplicationLifecycleListener> =
    listOf(object : ApplicationLifecycleListener {
      override fun onCreate(application: Application?) = configureHttpClient()
    })

  /**
   * With HTTP/2, all requests to a server share one connection. If it is lost without a notice, for example in a lift, new
   * requests would fail for minutes. With pings, the client notices this within 20 seconds, and opens another connection.
   * Unlike React Native's own client, this one stores no URLs and answers, because they may contain passwords.
   */
  private fun configureHttpClient() {
    OkHttpClientProvider.setOkHttpClientFactory {
      OkHttpClientProvider.createClientBuilder()
        .pingInterval(10, TimeUnit.SECONDS)
        .addNetworkInterceptor { sendWithoutLateRetry(it) }
        .build()
    }
    // The broker may not answer pings. The app notices by itself when this connection breaks.
    WebSocketModule.setCustomClientBuilder { it.pingInterval(0, TimeUnit.SECONDS) }
  }

  /**
   * Prevents the client from sending a POST again after the connection was lost. The server may already have handled it,
   * so credits could be deducted twice, for example. A POST that fails at once is still sent again: usually, the server
   * had just closed the idle connection, and hasn't seen the request.
   */
  private fun sendWithoutLateRetry(chain: Interceptor.Chain): Response {
    val request = chain.request()
    val startTime = SystemClock.elapsedRealtime()
    try {
      return chain.proceed(request)
    } catch (error: IOException) {
      val hasFailedAtOnce = SystemClock.elapsedRealtime() - startTime < 1000
      if (request.body == null || hasFailedAtOnce) throw error
      // After this kind of exception, the client never sends a request again.
      throw ProtocolException(error.message)
    }
  }
}
