// The browser that tests and benchmarks drive: the one that CHROMIUM names, or where systems put it.
import { existsSync } from 'node:fs';

const places = ['/usr/bin/chromium', '/usr/bin/chromium-browser', '/usr/bin/google-chrome'];

export const findChromium = () => process.env.CHROMIUM ?? places.find(path => existsSync(path));
