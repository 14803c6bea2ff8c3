/** Measures a further page of tracks in a speaker's sheet that holds a thousand. */
import { closeDesks, openDesk } from '../../e2e/desk.mts';
import { longestTask, pageMetrics, watchLongTasks } from '../browserMeasure.mts';
import { type Measure, median } from '../measure.mts';

const [held, pageSize, measured] = [1000, 20, 5];

export default async function bench(): Promise<Measure[]> {
  const { page, open, phone } = await openDesk();
  await phone({ speakers: { tracks: held + (measured + 1) * pageSize } });
  await open('BlueYinXiangJsonControlScreen', { lianJieMAC: 'A4:C1:38:00:F3:26' });
  await page.getByText('U disk music list').click();
  const sheet = page.getByTestId('tracks');
  const shows = (place: number) => sheet.getByText(String(place), { exact: true }).waitFor();
  const loadUpTo = async (place: number) => {
    await sheet.getByText('Click and load more').click();
    await shows(place);
  };
  await shows(pageSize);
  for (let place = 2 * pageSize; place <= held; place += pageSize) await loadUpTo(place);

  const { metrics } = await pageMetrics(page);
  const longest = await watchLongTasks(page);
  const tasks: number[] = [];
  const costs: number[] = [];
  for (let n = 1; n <= measured; n++) {
    const before = await metrics();
    await loadUpTo(held + n * pageSize);
    tasks.push(await longest());
    costs.push(1000 * ((await metrics()).TaskDuration! - before.TaskDuration!));
  }
  await closeDesks();
  const task = longestTask(`a further page after ${held} tracks`, Math.max(...tasks));
  const together = `all tasks of one page together take ${median(costs).toFixed(0)} ms`;
  return [{ ...task, note: task.note ? `${task.note}; ${together}` : together }];
}
