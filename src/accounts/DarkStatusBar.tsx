/** Switches the phone's status bar to dark icons while its screen is focused. For screens with a light top edge. */
import { useIsFocused } from '@react-navigation/native';
import { StatusBar } from 'react-native';

export const DarkStatusBar = () => (useIsFocused() ? <StatusBar barStyle="dark-content" /> : null);
