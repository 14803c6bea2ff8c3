/** The project's own rules for oxlint. `.oxlintrc.json` says which folders each rule checks. */
import { unsupportedOnPhones } from './unsupportedOnPhones.mjs';
import { uncheckedCast } from './uncheckedCast.mjs';
import { folderOrder } from './folderOrder.mjs';

export default {
  meta: { name: 'house' },
  rules: { 'folder-order': folderOrder, 'unchecked-cast': uncheckedCast, 'unsupported-on-phones': unsupportedOnPhones },
};
