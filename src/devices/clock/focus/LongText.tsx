/** One line of text. If the text is too long for the available width, it scrolls back and forth. */
import { type ComponentRef, useEffect, useRef } from 'react';
import { ScrollView, type StyleProp, StyleSheet, type TextStyle } from 'react-native';

import { runEvery } from '../../../platform/timers';
import { Text } from '../../../widgets/Text';

export function LongText({ text, style }: { text: string; style?: StyleProp<TextStyle> }) {
  const scrollView = useRef<ComponentRef<typeof ScrollView>>(null);
  useEffect(() => {
    let nextPosition = 0;
    return runEvery(1000, () => {
      scrollView.current?.scrollTo({ x: nextPosition, animated: true });
      nextPosition = nextPosition === 0 ? 100 : 0;
    });
  }, []);
  return (
    <ScrollView ref={scrollView} horizontal showsHorizontalScrollIndicator={false} style={styles.strip}>
      <Text numberOfLines={1} style={style}>
        {text}
      </Text>
    </ScrollView>
  );
}

const styles = StyleSheet.create({ strip: { flexGrow: 0 } });
