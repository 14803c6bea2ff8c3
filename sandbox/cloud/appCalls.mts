/** Endpoints that serve the app itself: is the back end there, which version is newest, which firmware is. */
import { settings } from '../../src/shell/settings.ts';
import type { Calls } from './call.mts';
import { noticeItems } from './notices.mts';

/** Three digits, as the chips report their version; without a "V", which would sort before every digit. */
const NEWEST_FIRMWARE = '1.2.0';

export const appCalls: Calls = {
  anyone: {
    'GET /api/guanggao/guangGaoInfo': ({ done }) => done(),
    'GET /api/guanggao/guangGaoInfoV2': () => ({ isopen: false, andorid: false }),
    '/api/user/setLanguage': ({ done }) => done(),
    '/api/appupdate/getVersion'({ given }) {
      given('appid');
      return { versionName: '2.2.23', isIosOnline: 1, message: 'Runs more smoothly|Fixes known issues' };
    },
  },
  signedIn: {
    '/api/user/createLiuYan'({ query, done }) {
      query('lianXiFangShi', 'yiJian');
      return done(null, 'thanks');
    },

    /** A model code leads to the model's name, and the name to its newest firmware and where that lies. */
    '/api/user/getSysConfig'({ store, query, done }) {
      const { configKey } = query('configKey');
      const items = noticeItems(store, configKey);
      if (items) return done(items);
      const [, what, model] = /^(GUJIANBANBEN|GJURL)((?:KP-)?\d+)$/.exec(configKey) ?? [];
      if (what === 'GJURL') return done(`${settings.backEnd}/firmware/${model}.bin`);
      return done(model && (model.startsWith('KP-') ? NEWEST_FIRMWARE : `KP-${model}`));
    },
  },
};
