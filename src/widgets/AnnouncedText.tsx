/** A text that screen readers say as soon as it appears or changes. For results, but not for countdowns. */
import { useEffect } from 'react';
import type { TextProps } from 'react-native';

import { announce } from '../platform/display/announce';
import { runWhenVisible } from '../platform/timers';
import { Text } from './Text';

export function AnnouncedText({ children, ...props }: Omit<TextProps, 'children'> & { children: string }) {
  useEffect(() => runWhenVisible(() => announce(children)), [children]);
  return (
    <Text role="status" {...props}>
      {children}
    </Text>
  );
}
