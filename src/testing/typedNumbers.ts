/** Set-up and reports for the tests of numbers that the user types on different device screens. */
import { beforeEach } from 'vitest';

import { mockBackEnd, mockKeyboard } from './mocks';
import { setUpProgramTests } from './programs';
import { mockBluetooth, mockLan } from './radios';

/** Returns a function that hides the keyboard, which ends the entry in a field. */
export function setUpTypedNumberTests(): () => void {
  setUpProgramTests();
  let hideKeyboard: () => void;
  beforeEach(() => {
    mockBluetooth();
    mockLan();
    mockBackEnd({
      '/api/device/getAllDingShi': { result: [] },
      '/api/userDevice/getDeviceShareUsers': { result: [] },
    });
    hideKeyboard = mockKeyboard();
  });
  return () => hideKeyboard();
}

// prettier-ignore
export const createThermostatReport = (unit: 'C' | 'F') =>
  ({ ERR: 0, param: [0, 'A', 2, 21, unit, 'H', 25, 2, 0, 30, 0, 60, 1, 5, 1, 0, 5, 1, 0, 0, 7, 0, 9600, 1, 9, 108, 40] });
export const createPianoReport = (unit: 'C' | 'F') => ({
  param: ['A', unit, 0, 210, 250, 5, 0, 0, 0, 550, 600, 450, 0, 0, 0, 0, 0],
});
