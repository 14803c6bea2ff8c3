/** Endpoints that serve the app itself: is the back end there, which version is newest, which firmware is. */
import { settings } from '../../src/shell/settings.ts';
import type { Endpoints } from './endpoints.mts';
import { noticeItemsJson } from './noticeEndpoints.mts';

/** Three digits, as the chips report their version; without a "V", which would sort before every digit. */
const NEWEST_FIRMWARE = '1.2.0';

export const appEndpoints: Endpoints = {
  anyone: {
    'GET /api/guanggao/guangGaoInfo': ({ success }) => success(),
    'GET /api/guanggao/guangGaoInfoV2': () => ({ isopen: false, andorid: false }),
    '/api/user/setLanguage': ({ success }) => success(),
    '/api/appupdate/getVersion'({ params }) {
      params('appid');
      return { versionName: '2.2.23', isIosOnline: 1, message: 'Runs more smoothly|Fixes known issues' };
    },
  },
  signedIn: {
    '/api/user/createLiuYan'({ query, success }) {
      query('lianXiFangShi', 'yiJian');
      return success(null, 'thanks');
    },

    /** A model code leads to the model's name, and the name to its newest firmware and where that lies. */
    '/api/user/getSysConfig'({ store, query, success }) {
      const { configKey } = query('configKey');
      const items = noticeItemsJson(store, configKey);
      if (items) return success(items);
      const [, configKind, model] = /^(GUJIANBANBEN|GJURL)((?:KP-)?\d+)$/.exec(configKey) ?? [];
      if (configKind === 'GJURL') return success(`${settings.backEnd}/firmware/${model}.bin`);
      return success(model && (model.startsWith('KP-') ? NEWEST_FIRMWARE : `KP-${model}`));
    },
  },
};
