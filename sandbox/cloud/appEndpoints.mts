/**
 * Endpoints for the app itself: start-up, app version, feedback, and configuration values such as the latest firmware.
 */
import { settings } from '../../src/shell/settings.ts';
import type { Endpoints } from './endpoints.mts';
import { getProductAlarmsJson } from './noticeEndpoints.mts';

/** The latest firmware version of the controllers behind the Wi-Fi modules, for all models. */
const NEWEST_FIRMWARE = '1.2.0';

export const appEndpoints: Endpoints = {
  anyone: {
    /** Returns the ads that the app shows. The sandbox has no ads. */
    'GET /api/guanggao/guangGaoInfo': ({ successResponse }) => successResponse(),
    'GET /api/guanggao/guangGaoInfoV2': () => ({ isopen: false, andorid: false }),
    '/api/user/setLanguage': ({ successResponse }) => successResponse(),
    '/api/appupdate/getVersion'({ readParams }) {
      readParams('appid');
      return { versionName: '2.2.23', isIosOnline: 1, message: 'Runs more smoothly|Fixes known issues' };
    },
  },
  signedIn: {
    /** Receives feedback: the user's contact (`lianXiFangShi`) and opinion (`yiJian`). */
    '/api/user/createLiuYan'({ readQuery, successResponse }) {
      readQuery('lianXiFangShi', 'yiJian');
      return successResponse(null, 'thanks');
    },

    /**
     * Returns a configuration value. The app can request these values, here for the model with the code 123:
     *
     * - The id of a product returns the alarms of the product.
     * - "GUJIANBANBEN123" returns the name of the model, "KP-123".
     * - "GUJIANBANBENKP-123" returns the latest firmware version of the model.
     * - "GJURLKP-123" returns the URL of the latest firmware.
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
