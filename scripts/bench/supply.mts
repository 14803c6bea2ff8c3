/** Measures the screen of a power supply that has collected reports for a day. */
import { measureDayOfReports } from '../measureDayOfReports.mts';

export default () =>
  measureDayOfReports({
    name: 'a supply',
    mac: 'A4:C1:38:00:02:54',
    reading: 'voltage',
    formatReading: centivolts => `${(centivolts / 100).toFixed(2)}V`,
    createReport: (centivolts, n) => ({
      method: 'pw_return',
      param: Object.assign(Array<number>(41).fill(1), [centivolts, 500 + n, 600 + n], { 23: 4000 }),
    }),
    addRowScript: 'screen.recording.addReport({ voltage: n % 3000, current: n % 5000, power: n, input: 3600 }, 1)',
  });
