/** Measures the screen of an AC meter that has collected reports for a day. */
import { measureDayOfReports } from '../measureDayOfReports.mts';

export default () =>
  measureDayOfReports({
    name: 'the meter',
    mac: 'A4:C1:38:00:00:16',
    reading: 'voltage',
    formatReading: centivolts => `${(centivolts / 100).toFixed(1)}V`,
    createReport: (centivolts, n) => ({
      param: Object.assign(Array<number>(13).fill(1), [centivolts, 500 + n, 600 + n]),
    }),
    // Not `updateChartData`, which ignores equal measurements within ten seconds.
    addRowScript: 'screen.recordMeasurement({ ...screen.state.record, voltage: n % 3000 })',
  });
