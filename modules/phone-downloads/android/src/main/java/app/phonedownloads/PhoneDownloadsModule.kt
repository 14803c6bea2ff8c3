package app.phonedownloads

import android.content.ContentValues
import android.net.Uri
import android.os.Build
import android.os.Environment
import android.provider.MediaStore.Downloads
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import java.io.IOException

class PhoneDownloadsModule : Module() {
  override fun definition() = ModuleDefinition {
    Name("PhoneDownloads")

    AsyncFunction("save") { name: String, type: String, source: String ->
      save(name, type, Uri.parse(source))
    }
  }

  private fun save(name: String, type: String, source: Uri) {
    if (Build.VERSION.SDK_INT < Build.VERSION_CODES.Q) return
    val resolver = appContext.reactContext!!.contentResolver
    val folder = Downloads.EXTERNAL_CONTENT_URI
    // Delete the file that the app saved under this name before. Otherwise the system would add " (1)" to the new name.
    val sameName = "${Downloads.DISPLAY_NAME} = ? AND ${Downloads.RELATIVE_PATH} = ?"
    runCatching { resolver.delete(folder, sameName, arrayOf(name, "${Environment.DIRECTORY_DOWNLOADS}/")) }

    val entry = ContentValues().apply {
      put(Downloads.DISPLAY_NAME, name)
      put(Downloads.MIME_TYPE, type)
      put(Downloads.IS_PENDING, 1)
    }
    val file = resolver.insert(folder, entry) ?: throw IOException("The downloads take no file")
    try {
      resolver.openInputStream(source)!!.use { from ->
        resolver.openOutputStream(file)!!.use { from.copyTo(it) }
      }
      resolver.update(file, ContentValues().apply { put(Downloads.IS_PENDING, 0) }, null, null)
    } catch (error: Exception) {
      runCatching { resolver.delete(file, null, null) }
      throw error
    }
  }
}
