package app.phonenet

import android.app.Application
import android.content.Context
import com.facebook.react.modules.network.OkHttpClientProvider
import com.facebook.react.modules.websocket.WebSocketModule
import expo.modules.core.interfaces.ApplicationLifecycleListener
import expo.modules.core.interfaces.Package
import java.util.concurrent.TimeUnit

/** Configures the app's HTTP client when the app starts. Expo finds this class by the end of its name. */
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
      OkHttpClientProvider.createClientBuilder().pingInterval(10, TimeUnit.SECONDS).build()
    }
    // The broker may not answer pings. The app notices by itself when this connection breaks.
    WebSocketModule.setCustomClientBuilder { it.pingInterval(0, TimeUnit.SECONDS) }
  }
}
