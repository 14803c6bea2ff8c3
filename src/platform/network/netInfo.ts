/** What a phone knows of its network, for the `.native` files. Set up here alone: each set-up ends all listeners before it. */
import NetInfo from '@react-native-community/netinfo';

// Its test for the internet would call a stranger's server.
NetInfo.configure({ shouldFetchWiFiSSID: true, reachabilityShouldRun: () => false });

export { NetInfo };
