/** Dark signs in the phone's status bar while a page with a light top is in front; all other pages want light ones. */
import { useIsFocused } from '@react-navigation/native';
import { StatusBar } from 'react-native';

export const DarkStatusBar = () => (useIsFocused() ? <StatusBar barStyle="dark-content" /> : null);
