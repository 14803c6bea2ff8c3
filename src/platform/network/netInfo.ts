/**
 * The phone's network state, for the `.native` files. Only this file may call `configure`, because every call removes
 * all existing listeners.
 */
import NetInfo from '@react-native-community/netinfo';

// The library's own test for internet access would call a third party's server.
NetInfo.configure({ shouldFetchWiFiSSID: true, reachabilityShouldRun: () => false });

export { NetInfo };
