/** The icons on the screens of a master and its slaves. */
import { createIconSet } from '../../widgets/createIconSet';
import { colors } from '../../widgets/theme';

export const PowerIcons = createIconSet({
  DevIcon: ['supply', 18, colors.accent],
  PowerIcon: ['power', 20, colors.text],
  BoltIcon: ['flash', 15, colors.accent],
  SetVIcon: ['setVoltage', 15, colors.cool],
  SetIIcon: ['flash', 15, colors.cool],
  OutVIcon: ['pulse', 15, colors.accent],
  OutIIcon: ['current', 15, colors.accent],
  TempIcon: ['thermometer', 15, colors.bad],
  ProbeTempIcon: ['probe', 15, colors.bad],
  InVIcon: ['input', 15, colors.quiet],
  TimeIcon: ['timer', 15, colors.quiet],
  CapIcon: ['battery', 15, colors.good],
  EnergyIcon: ['heat', 15, colors.bad],
  PowerOutIcon: ['flash', 15, colors.good],
  SearchIcon: ['search', 16, colors.faint],
  ChevronDown: ['down', 16, colors.faint],
  ChevronUpDown: ['down', 16, colors.faint],
  CloseIcon: ['close', 16, colors.quiet],
  EditIcon: ['edit', 16, colors.quiet],
  DeleteIcon: ['delete', 16, colors.quiet],
  HomeIcon: ['home', 16, colors.quiet],
  BatchIcon: [
    {
      path: 'M3 21H11V13H3M5 15H9V19H5M3 11H11V3H3M5 5H9V9H5M13 3V11H21V3M19 9H15V5H19M18 16H21V18H18V21H16V18H13V16H16V13H18Z',
    },
    18,
    colors.card,
  ],
  AddDeviceIcon: [
    {
      path: 'M2 4.6V9.4C2 10.3 2.5 11 3.2 11H20.9C21.5 11 22.1 10.3 22.1 9.4V4.6C22 3.7 21.5 3 20.8 3H3.2C2.5 3 2 3.7 2 4.6M10 8V6H9V8H10M5 8H7V6H5V8M20 9H4V5H20V9M8 16H11V13H13V16H16V18H13V21H11V18H8V16Z',
    },
    15,
    colors.good,
  ],
  CheckIcon: ['check', 20, colors.accent],
  TabDevIcon: ['devices', 22, colors.faint],
  TabDataIcon: [{ path: 'M22,21H2V3H4V19H6V10H10V19H12V6H16V19H18V14H22V21Z' }, 22, colors.faint],
  TabBatchIcon: ['batch', 24, colors.card],
  TabRecordIcon: ['clock', 22, colors.faint],
  TabSettingsIcon: ['settings', 22, colors.faint],
  ModeListIcon: [{ path: 'M3,6H21V8H3V6M3,11H21V13H3V11M3,16H21V18H3V16Z' }, 20, colors.card],
  ModeGridIcon: ['devices', 20, colors.card],
  ModeCardIcon: [{ path: 'M3 3H21V21H3V3M5 5V8H19V5H5M5 10V19H8V10H5M10 10V19H19V10H10Z' }, 20, colors.card],
});
