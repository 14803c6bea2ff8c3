/**
 * Endpoints for the app itself: start-up, app version, feedback, and configuration values such as the latest firmware.
 */
import { settings } from '../../src/shell/settings.ts';
import type { Endpoints } from './endpoints.mts';
import { getProductAlarmsJson } from './noticeEndpoints.mts';

/**
 * The latest firmware of every product behind a module. The app compares versions as texts, and installed ones look like
 * "1.0.9". With a "V" in front, this one would always count as newer.
 */
const NEWEST_FIRMWARE = '1.2.0';

export const appEndpoints: Endpoints = {
  anyone: {
    'GET /api/guanggao/guangGaoInfo': ({ successResponse }) => successResponse(),
    'GET /api/guanggao/guangGaoInfoV2': () => ({ isopen: false, andorid: false }),
    '/api/user/setLanguage': ({ successResponse }) => successResponse(),
    '/api/appupdate/getVersion'({ readParams }) {
      readParams('appid');
      return { versionName: '2.2.23', isIosOnline: 1, message: 'Runs more smoothly|Fixes known issues' };
    },
  },
  signedIn: {
    '/api/user/createLiuYan'({ readQuery, successResponse }) {
      readQuery('lianXiFangShi', 'yiJian');
      return successResponse(null, 'thanks');
    },

    /**
     * Returns a configuration value. The key is a product's id for its alarms, "GUJIANBANBEN" + model code for the model's
     * name, "GUJIANBANBEN" + name for the latest firmware version, or "GJURL" + name for the URL of that firmware.
     */
    '/api/user/getSysConfig'({ store, readQuery, successResponse }) {
      const { configKey } = readQuery('configKey');
      const items = getProductAlarmsJson(store, configKey);
      if (items) return successResponse(items);
      const [, configKind, model] = /^(GUJIANBANBEN|GJURL)((?:KP-)?\d+)$/.exec(configKey) ?? [];
      if (!model) return successResponse();
      if (configKind === 'GJURL') return successResponse(`${settings.backEnd}/firmware/${model}.bin`);
      const isModelName = model.startsWith('KP-');
      return successResponse(isModelName ? NEWEST_FIRMWARE : `KP-${model}`);
    },
  },
};
