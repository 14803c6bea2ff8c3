import { render, screen as page } from '@testing-library/react';
import { expect, test } from 'vitest';

import { setLanguage } from '../../../shell/i18n';
import { mockBackEnd, mockNavigation } from '../../../testing/mocks';
import { DeviceGroupCards } from './DeviceGroupCards';
import { ManageDevices } from './ManageDevices';

test('an account without a category is not loading for ever, and a lost answer offers a retry', async () => {
  setLanguage('en');
  const { answers } = mockBackEnd();
  const { groups } = new ManageDevices(mockNavigation());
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
