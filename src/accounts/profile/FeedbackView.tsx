/** Draws the page for a message to the maker. */
import { StyleSheet } from 'react-native';

import { asScreen } from '../../navigation/asScreen';
import { AdPlacementConfig } from '../../shell/ads';
import { t } from '../../shell/i18n';
import { useColumn } from '../../widgets/column';
import { OrvikFeed } from '../../widgets/ads';
import { Button } from '../../widgets/buttons/Button';
import { Field, hintText } from '../../widgets/entry/Field';
import { Card, Page } from '../../widgets/Page';
import { TextInput } from '../../widgets/Text';
import { colors, font, gutter, radius } from '../../widgets/theme';
import { Feedback } from './Feedback';
import { useFieldOrder } from '../forms/fieldOrder';

const adHeight = 280;

const FeedbackView = ({ screen }: { screen: Feedback }) => {
  const { state } = screen;
  const order = useFieldOrder(1, () => void screen.commit());
  const adWidth = useColumn().width - 2 * gutter;
  const submit = <Button text={t('ZAIXIANLIUYAN提交')} onPress={() => void screen.commit()} testID="submit" />;
  return (
    <Page fixed={screen.hasAd ? null : submit}>
      <Card>
        <Field
          inCard
          label={t('SC1000213')}
          value={state.lianXiFangShi}
          onChangeText={typed => (state.lianXiFangShi = typed)}
          {...order(0)}
        />
        <TextInput
          ref={order(1).ref}
          aria-label={t('SC1000214')}
          placeholder={t('SC1000214')}
          multiline
          numberOfLines={10}
          value={state.yiJian}
          onChangeText={typed => (state.yiJian = typed)}
          style={[styles.message, !state.yiJian && hintText]}
        />
      </Card>
      {screen.hasAd ? (
        <>
          {submit}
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

export default asScreen(Feedback, FeedbackView);

const styles = StyleSheet.create({
  message: { height: 230, paddingVertical: 14, fontSize: font.text, lineHeight: 22, textAlignVertical: 'top' },
  ad: {
    height: adHeight,
    marginTop: 22 - gutter,
    overflow: 'hidden',
    borderRadius: radius.card,
    backgroundColor: colors.card,
  },
});
