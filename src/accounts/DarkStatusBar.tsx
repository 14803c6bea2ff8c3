/** Shows dark icons in the phone's status bar while the screen is focused. For screens that are light at the top. */
import { useIsFocused } from '@react-navigation/native';
import { StatusBar } from 'react-native';

export const DarkStatusBar = () => (useIsFocused() ? <StatusBar barStyle="dark-content" /> : null);
