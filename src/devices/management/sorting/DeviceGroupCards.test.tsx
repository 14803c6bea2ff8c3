import { render, screen as page } from '@testing-library/react';
import { expect, test } from 'vitest';

import { speak } from '../../../shell/i18n';
import { testBackEnd, testPlace } from '../../../testing/desk';
import { DeviceGroupCards } from './DeviceGroupCards';
import { ManageDevices } from './ManageDevices';

test('an account without a category is not loading for ever, and a lost answer offers a retry', async () => {
  speak('en');
  const { answers } = testBackEnd();
  const { groups } = new ManageDevices(testPlace());
  render(<DeviceGroupCards groups={groups} />);
  await page.findByText('Data loading...');
  void groups.getSheBeiFenLei();
  await page.findByTestId('list-retry');
  answers['/api/userDevice/getAllUserDeviceClassify'] = { result: [] };
  await groups.getSheBeiFenLei();
  await expect.poll(() => page.queryByTestId('list-retry') ?? page.queryByText('Data loading...')).toBeNull();
  // The loading text appears late.
  await new Promise(resolve => setTimeout(resolve, 600));
  expect(page.queryByText('Data loading...')).toBeNull();
});
