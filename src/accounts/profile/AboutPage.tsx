/** Information about the manufacturer, with links to the legal documents. */
import { ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import type { RouteProps } from '../../navigation/getRouteComponent';
import { t, type TextKey } from '../../shell/i18n';
import { settings } from '../../shell/settings';
import { Card } from '../../widgets/Page';
import { Text } from '../../widgets/Text';
import { colors, font, gutter, cardPadding } from '../../widgets/theme';
import { TextLink } from '../forms/TextLink';

/** This text isn't translated. */
const copyrightNotice = '© Velmorax 维墨电子 版权所有';

export default function AboutPage({ navigation }: RouteProps) {
  // The bottom inset becomes padding inside the scrolled content, so the links can be scrolled
  // clear of the system's bottom area while the page colour continues behind it.
  const { bottom } = useSafeAreaInsets();
  // This is a plain function that returns an element, not a component. The type of `page` admits
  // just the two legal documents, so a mistyped route fails to compile. The title marks 《》 are
  // added here for every language, and a translation that contained them would show them twice.
  const renderLink = (text: TextKey, page: 'WoDeYongHuXieYiScreen' | 'WoDeYinSiZhengCeScreen') => (
    <TextLink text={`《${t(text)}》`} onPress={() => navigation.navigate(page)} style={styles.accent} />
  );
  return (
    <ScrollView style={styles.page} contentContainerStyle={[styles.content, { paddingBottom: bottom }]}>
      <View style={styles.section}>
        <View style={styles.brand}>
          <Text role="heading" style={styles.brandName}>
            {t('SW10001')}
          </Text>
          <Text style={styles.tagline}>{t('SW10002')}</Text>
          <Text style={styles.tagline}>{settings.manufacturerSite}</Text>
        </View>
      </View>
      <Card style={styles.profile}>
        <Paragraph indent="SW10003" text="SW10004" />
        <Paragraph indent="SW10005" text="SW10006" />
      </Card>
      <View style={styles.section}>
        <Text style={styles.copyright}>{copyrightNotice}</Text>
        <Text style={styles.copyright}>{t('SW10007')}</Text>
        <View style={styles.links}>
          {renderLink('LOGIN用户协议', 'WoDeYongHuXieYiScreen')}
          {renderLink('LOGIN隐私政策', 'WoDeYinSiZhengCeScreen')}
        </View>
      </View>
    </ScrollView>
  );
}

/** A paragraph whose first line is indented by an invisible text (`indent`). */
const Paragraph = ({ indent, text }: { indent: TextKey; text: TextKey }) => (
  <Text style={styles.paragraph}>
    <Text aria-hidden style={styles.hiddenIndent}>
      {t(indent)}
    </Text>
    {t(text)}
  </Text>
);

/**
 * `content` grows to at least the height of the scroll view, and each `section` starts from 0 and
 * takes half of what is left. With 800 points of height, no inset and a card that takes 300, each
 * section gets 250. Below 150 each they stop shrinking and the page scrolls. `hiddenIndent` uses
 * the card's colour, so its text takes up width unseen only on a card.
 */
const styles = StyleSheet.create({
  page: { backgroundColor: colors.page },
  content: { flexGrow: 1 },
  section: { flexGrow: 1, flexBasis: 0, minHeight: 150, alignItems: 'center', justifyContent: 'center' },
  brand: { maxWidth: '100%', alignItems: 'center', gap: 6, paddingHorizontal: cardPadding },
  brandName: { color: colors.accentDeep, fontSize: font.huge, fontWeight: '700' },
  tagline: { maxWidth: '100%', color: colors.quiet, fontSize: font.small, textAlign: 'center' },
  profile: { marginHorizontal: gutter, paddingVertical: cardPadding, gap: 10 },
  paragraph: { lineHeight: 23 },
  hiddenIndent: { color: colors.card },
  copyright: { color: colors.quiet, fontSize: font.small, lineHeight: 20, textAlign: 'center' },
  links: { marginTop: 16, flexDirection: 'row', gap: 6 },
  accent: { color: colors.accentDeep },
});
