/** The clock's fonts: it is handed the files of a pack, or fetches them from the maker's site. */
import { fontFile } from '../../sites/fontPacks.mts';
import type { Device, Reaction } from '../device.mts';

/** How fetching goes: all seven files, only six, no further than the middle of one, or wrong at one. */
type Run = { files?: 6 | 7; staysAt?: number; failsAt?: number; err?: number };

const [DOWNLOADING, DONE, FAILED] = [2, 3, 4];
const STEP = 200;

export function fonts(device: Device, sizes: number[]) {
  const { world } = device;
  const kept = new Map<number, Buffer>();
  let run: Run = {};
  let callOff = () => {};

  const tell = (index: number, state: number, err = 0) =>
    device.say('PROWT', { method: 'font_upload', state, err, index });

  const fetchPack: Reaction = ({ param, index: first }) => {
    callOff();
    const pack = new RegExp(`^https?://.+/morvilentafont/(\\w+)/font${sizes[0]}\\.bin$`).exec(String(param))?.[1];
    const { files = 7, staysAt, failsAt, err = 3 } = run;
    const step = (index: number, state: number) => {
      const file = fontFile(pack, sizes[index]!);
      if (!device.online) return;
      if (!file || first !== 0) return tell(index, FAILED, 1);
      if (state === DONE && index === staysAt) return;
      if (state === DONE && index === failsAt) return tell(index, FAILED, err);
      if (state === DONE) kept.set(index, file);
      tell(index, state);
      if (state <= DOWNLOADING) callOff = world.at(world.now() + STEP, () => step(index, state + 1));
      else if (index + 1 < files) callOff = world.at(world.now() + STEP, () => step(index + 1, 0));
    };
    step(0, 0);
  };

  return {
    methods: { font_all: fetchPack },
    controls: { fontRun: (next: Run) => void (run = { ...next }) },
    files: () => Object.fromEntries([...kept].map(([index, file]) => [`font${index}`, file])),
    /** Gives the error number. */
    keep(index: number, file: Buffer) {
      if (index >= sizes.length || !file.length) return 1;
      kept.set(index, file);
      return 0;
    },
  };
}
