/**
 * The fonts of a simulated weather clock. The app uploads them, or the clock downloads them from the manufacturer's
 * site.
 */
import { createFontFile } from '../../sites/fontPacks.mts';
import type { Device, CommandHandler } from '../device.mts';

/**
 * Options with which a test controls font downloads. `files` is the number of files that the clock downloads. The
 * download hangs at the file with the index `staysAt`, and fails at the file with the index `failsAt`. After a failure,
 * the clock reports the error number `err`.
 */
type FontRun = { files?: 6 | 7; staysAt?: number; failsAt?: number; err?: number };

/** The final states of a file's download. Before a final state, the download goes through the states 0 to 2. */
const [DONE, FAILED] = [3, 4];
/** The time between two states of a download, in ms. */
const DOWNLOAD_STEP_DURATION = 200;

export function createFontStore(device: Device, sizes: number[]) {
  const { environment } = device;
  const storedFiles = new Map<number, Buffer>();
  let fontRun: FontRun = {};
  let cancelDownload = () => {};

  /** Reports the state of one file's download. */
  const reportProgress = (index: number, state: number, err = 0) =>
    device.sendReport('PROWT', { method: 'font_upload', state, err, index });

  /** Handles the command to download a font. The font consists of one file for each size. */
  const downloadPack: CommandHandler = ({ param, index: firstIndex }) => {
    cancelDownload();
    // The app sends the URL of the first file. The clock finds the other files in the same folder.
    const firstFileUrl = new RegExp(`^https?://.+/morvilentafont/(\\w+)/font${sizes[0]}\\.bin$`);
    const [, pack] = firstFileUrl.exec(String(param)) ?? [];
    const { files = 7, staysAt, failsAt, err = 3 } = fontRun;
    /**
     * Reports one state of a file's download, and schedules the next state. When the file is complete, continues with
     * the next file.
     */
    const runDownloadStep = (index: number, state: number) => {
      const file = createFontFile(pack, sizes[index]!);
      if (!device.online) return;
      if (!file || firstIndex !== 0) return reportProgress(index, FAILED, 1);
      if (state === DONE) {
        if (index === staysAt) return;
        if (index === failsAt) return reportProgress(index, FAILED, err);
        storedFiles.set(index, file);
      }
      reportProgress(index, state);
      if (state !== DONE) scheduleDownloadStep(index, state + 1);
      else if (index + 1 < files) scheduleDownloadStep(index + 1, 0);
    };
    const scheduleDownloadStep = (index: number, state: number) => {
      const time = environment.now() + DOWNLOAD_STEP_DURATION;
      cancelDownload = environment.runAt(time, () => runDownloadStep(index, state));
    };
    runDownloadStep(0, 0);
  };

  return {
    commandHandlers: { font_all: downloadPack },
    controls: {
      fontRun(newRun: FontRun) {
        fontRun = { ...newRun };
      },
    },
    getFiles: () => Object.fromEntries([...storedFiles].map(([index, file]) => [`font${index}`, file])),
    /** Stores an uploaded font file. Returns 0 for success, or an error number. */
    saveFile(index: number, file: Buffer) {
      if (index >= sizes.length || !file.length) return 1;
      storedFiles.set(index, file);
      return 0;
    },
  };
}
