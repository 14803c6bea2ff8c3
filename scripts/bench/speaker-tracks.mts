/** Measures how a speaker's list of tracks loads another page when it already has 1000 tracks. */
import { closeApps, openApp } from '../../e2e/openApp.mts';
import { longestTaskMeasurement, createMetricsReader, watchLongTasks } from '../browserMeasurements.mts';
import { type Measurement, median } from '../measurement.mts';

const [loadedTrackCount, pageSize, measuredPageCount] = [1000, 20, 5];

export default async function bench(): Promise<Measurement[]> {
  const { page, openRoute, changePhone } = await openApp();
  await changePhone({ speakers: { tracks: loadedTrackCount + (measuredPageCount + 1) * pageSize } });
  await openRoute('BlueYinXiangJsonControlScreen', { lianJieMAC: 'A4:C1:38:00:F3:26' });
  await page.getByText('U disk music list').click();
  const sheet = page.getByTestId('tracks');
  const waitForTrack = (position: number) => sheet.getByText(String(position), { exact: true }).waitFor();
  const loadUpTo = async (position: number) => {
    await sheet.getByText('Click and load more').click();
    await waitForTrack(position);
  };
  await waitForTrack(pageSize);
  for (let position = 2 * pageSize; position <= loadedTrackCount; position += pageSize) await loadUpTo(position);

  const { getMetrics } = await createMetricsReader(page);
  const getLongestTask = await watchLongTasks(page);
  const tasks: number[] = [];
  const costs: number[] = [];
  for (let n = 1; n <= measuredPageCount; n++) {
    const before = await getMetrics();
    await loadUpTo(loadedTrackCount + n * pageSize);
    tasks.push(await getLongestTask());
    costs.push(1000 * ((await getMetrics()).TaskDuration! - before.TaskDuration!));
  }
  await closeApps();
  const task = longestTaskMeasurement(`a further page after ${loadedTrackCount} tracks`, Math.max(...tasks));
  const totalNote = `all tasks of one page together take ${median(costs).toFixed(0)} ms`;
  return [{ ...task, note: task.note ? `${task.note}; ${totalNote}` : totalNote }];
}
