import { render, screen as page } from '@testing-library/react';
import { expect, test } from 'vitest';

import { setLanguage } from '../../../shell/i18n';
import { mockBackEnd, mockNavigation } from '../../../testing/mocks';
import { DeviceSelectionCards } from './DeviceSelectionCards';
import { ManageDevices } from './ManageDevices';

test('shows a retry button without a response, and no loading text for an account without categories', async () => {
  setLanguage('en');
  const { answers } = mockBackEnd();
  const { selection } = new ManageDevices(mockNavigation());
  render(<DeviceSelectionCards selection={selection} />);
  await page.findByText('Data loading...');
  void selection.getSheBeiFenLei();
  await page.findByTestId('list-retry');
  answers['/api/userDevice/getAllUserDeviceClassify'] = { result: [] };
  await selection.getSheBeiFenLei();
  await expect.poll(() => page.queryByTestId('list-retry') ?? page.queryByText('Data loading...')).toBeNull();
  // The loading text only appears after a delay.
  await new Promise(resolve => setTimeout(resolve, 600));
  expect(page.queryByText('Data loading...')).toBeNull();
});
