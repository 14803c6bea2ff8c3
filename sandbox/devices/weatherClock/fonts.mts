/** The clock's fonts: it is handed the files of a pack, or fetches them from the maker's site. */
import { fontFile } from '../../sites/fontPacks.mts';
import type { Device, CommandHandler } from '../device.mts';

/** How fetching goes: all seven files, only six, no further than the middle of one, or wrong at one. */
type FontRun = { files?: 6 | 7; staysAt?: number; failsAt?: number; err?: number };

/**
 * `DOWNLOADING` is the last of the states 0, 1 and 2 that a file passes through before `DONE`.
 */
const [DOWNLOADING, DONE, FAILED] = [2, 3, 4];
const STEP = 200;

export function createFontStore(device: Device, sizes: number[]) {
  const { environment } = device;
  const storedFiles = new Map<number, Buffer>();
  let fontRun: FontRun = {};
  let cancelDownload = () => {};

  const reportProgress = (index: number, state: number, err = 0) =>
    device.sendReport('PROWT', { method: 'font_upload', state, err, index });

  const downloadPack: CommandHandler = ({ param, index: first }) => {
    // Drops the pending step of an earlier download, so that two downloads never advance side by
    // side.
    cancelDownload();
    const pack = new RegExp(`^https?://.+/morvilentafont/(\\w+)/font${sizes[0]}\\.bin$`).exec(String(param))?.[1];
    // Read once per download, so options set while one is running apply only to the next.
    const { files = 7, staysAt, failsAt, err = 3 } = fontRun;
    // Each step schedules the next, and returning early ends the download. With seven files, the
    // 28 reports span 27 waits of 200 ms, or 5.4 seconds.
    const runStep = (index: number, state: number) => {
      const file = fontFile(pack, sizes[index]!);
      if (!device.online) return;
      if (!file || first !== 0) return reportProgress(index, FAILED, 1);
      // This check and the next come before the file is stored, so a file that hangs or fails is
      // not added, while the files before it stay.
      if (state === DONE && index === staysAt) return;
      if (state === DONE && index === failsAt) return reportProgress(index, FAILED, err);
      if (state === DONE) storedFiles.set(index, file);
      reportProgress(index, state);
      if (state <= DOWNLOADING)
        cancelDownload = environment.runAt(environment.now() + STEP, () => runStep(index, state + 1));
      else if (index + 1 < files)
        cancelDownload = environment.runAt(environment.now() + STEP, () => runStep(index + 1, 0));
    };
    runStep(0, 0);
  };

  return {
    methods: { font_all: downloadPack },
    controls: { fontRun: (next: FontRun) => void (fontRun = { ...next }) },
    files: () => Object.fromEntries([...storedFiles].map(([index, file]) => [`font${index}`, file])),
    /** Gives the error number. */
    saveFile(index: number, file: Buffer) {
      // With seven sizes, index 6 is stored and 7 gives error 1, as does an empty file.
      if (index >= sizes.length || !file.length) return 1;
      storedFiles.set(index, file);
      return 0;
    },
  };
}
