/** The entry point of the gallery's web page. */
import { configure } from 'mobx';
import { AppRegistry } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';

import { Gallery } from './Gallery';

// Lets observables change outside MobX actions without a warning. The setting is global, so it is
// made before the gallery is first rendered.
configure({ enforceActions: 'never' });

AppRegistry.registerComponent('Gallery', () => () => (
  <SafeAreaProvider>
    <Gallery />
  </SafeAreaProvider>
));
AppRegistry.runApplication('Gallery', { rootTag: document.getElementById('root') as never, initialProps: {} });
