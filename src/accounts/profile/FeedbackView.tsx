/** The view of the feedback screen. */
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { AdPlacementConfig } from '../../shell/ads';
import { t } from '../../shell/i18n';
import { usePageSize } from '../../widgets/usePageSize';
import { OrvikFeed } from '../../widgets/ads';
import { Button } from '../../widgets/buttons/Button';
import { Field, InputHint } from '../../widgets/entry/Field';
import { Card, Page } from '../../widgets/Page';
import { TextInput } from '../../widgets/Text';
import { colors, font, gutter, radius } from '../../widgets/theme';
import { Feedback } from './Feedback';
import { useReturnKeyNavigation } from '../forms/useReturnKeyNavigation';

const adHeight = 280;

const FeedbackView = ({ screen }: { screen: Feedback }) => {
  const { state } = screen;
  const fieldProps = useReturnKeyNavigation(1, () => void screen.commit());
  const adWidth = usePageSize().width - 2 * gutter;
  const submitButton = <Button text={t('ZAIXIANLIUYAN提交')} onPress={() => void screen.commit()} testID="submit" />;
  return (
    <Page footer={screen.isAdVisible ? null : submitButton}>
      <Card>
        <Field
          inCard
          label={t('SC1000213')}
          value={state.lianXiFangShi}
          onChangeText={text => (state.lianXiFangShi = text)}
          {...fieldProps(0)}
        />
        <View>
          <InputHint text={t('SC1000214')} value={state.yiJian} style={styles.hint} />
          <TextInput
            ref={fieldProps(1).ref}
            aria-label={t('SC1000214')}
            placeholder={t('SC1000214')}
            placeholderTextColor="transparent"
            multiline
            numberOfLines={10}
            value={state.yiJian}
            onChangeText={text => (state.yiJian = text)}
            style={styles.message}
          />
        </View>
      </Card>
      {screen.isAdVisible ? (
        <>
          {submitButton}
          <OrvikFeed
            codeId={AdPlacementConfig.FEED_ID}
            adWidth={adWidth}
            adHeight={adHeight}
            adNum={1}
            onFeedError={screen.onFeedError}
            style={[styles.ad, { width: adWidth }]}
          />
        </>
      ) : null}
    </Page>
  );
};

export default createScreen(Feedback, FeedbackView);

const styles = StyleSheet.create({
  hint: { top: 16 },
  message: { height: 230, paddingVertical: 14, fontSize: font.text, lineHeight: 22, textAlignVertical: 'top' },
  ad: {
    height: adHeight,
    marginTop: 22 - gutter,
    overflow: 'hidden',
    borderRadius: radius.card,
    backgroundColor: colors.card,
  },
});
