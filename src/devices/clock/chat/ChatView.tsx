/** The chat: the other account, the messages, and below them the field with its two panels. */
import { observer } from 'mobx-react-lite';
import { memo, useRef } from 'react';
import { FlatList, ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { t } from '../../../shell/i18n';
import { Field } from '../../../widgets/entry/Field';
import { Sheet } from '../../../widgets/overlay/Sheet';
import { Picture, type PictureName } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, font, radius, space } from '../../../widgets/theme';
import { Touch, type TouchProps } from '../../../widgets/Touch';
import { useOnce } from '../../../widgets/useOnce';
import { slowDoubleTap } from '../../../widgets/overlay/shield';
import type { Chat, Effect } from './Chat';
import { type ChatEntry, entryTypes } from './ChatHistory';
import type { Interaction } from './Interaction';
import { effects, emoji, type Sign } from './signs';

interface Props {
  chat: Chat;
}

export const ChatView = observer(({ screen }: { screen: Interaction }) => {
  const { chat } = screen;
  const { bottom } = useSafeAreaInsets();
  return (
    <View style={styles.page}>
      <View style={styles.head}>
        <Icon picture="unlink" label={t('WEATHER解除')} onPress={() => screen.cancel()} />
        <Text role="heading" numberOfLines={1} style={styles.partner}>
          {screen.state.linkData.userPhone}
        </Text>
      </View>
      <Messages chat={chat} />
      <View style={[styles.foot, { paddingBottom: bottom }]}>
        <InputBar chat={chat} />
        {chat.state.panel === 'emoji' ? <EmojiPanel chat={chat} /> : null}
        {chat.state.panel === 'quick' ? <QuickReplies chat={chat} /> : null}
      </View>
      <EffectPicker chat={chat} />
    </View>
  );
});

const Icon = ({ picture, open, ...touch }: TouchProps & { picture: PictureName }) => (
  <Touch {...touch} open={open} style={styles.icon}>
    <Picture name={picture} size={26} color={open || picture === 'send' ? colors.accent : colors.quiet} />
  </Touch>
);

/** Upside down, so that a long history opens at its end without being drawn whole. */
const Messages = observer(({ chat }: Props) => {
  const entries = chat.history.state.messageList;
  const list = useRef<FlatList<ChatEntry>>(null);
  const count = useRef(0);
  return (
    <FlatList
      ref={list}
      inverted
      data={[...entries].reverse()}
      keyExtractor={(_, fromEnd) => String(entries.length - fromEnd)}
      renderItem={({ item }) => <Entry entry={item} />}
      initialNumToRender={20}
      onContentSizeChange={() => {
        if (entries.length > count.current) list.current?.scrollToOffset({ offset: 0, animated: true });
        count.current = entries.length;
      }}
      style={styles.fill}
      contentContainerStyle={styles.messages}
    />
  );
});

const Entry = memo(({ entry: { type, message, emoji: isEmoji } }: { entry: ChatEntry }) => {
  if (type !== entryTypes.own && type !== entryTypes.received) return <Text style={styles.time}>{message}</Text>;
  const own = type === entryTypes.own;
  const sign = emoji[Number(message)];
  return (
    <View style={[styles.entry, own && styles.ownEntry]} testID={own ? 'own' : 'received'}>
      {isEmoji === 1 ? (
        <View accessible role="img" aria-label={sign?.name()} style={styles.emoji}>
          {sign ? <Picture name={sign.picture} color={sign.color} size={50} /> : null}
        </View>
      ) : (
        <View style={[styles.bubble, own ? styles.ownBubble : styles.theirBubble]}>
          <Text style={styles.words}>{message}</Text>
        </View>
      )}
    </View>
  );
});

const InputBar = observer(({ chat }: Props) => {
  const { state } = chat;
  return (
    <View style={styles.bar}>
      <Icon
        picture="quickReply"
        label={t('WEATHER快捷回复')}
        open={state.panel === 'quick'}
        onPress={() => chat.toggle('quick')}
      />
      <View style={styles.fill}>
        <Field
          bare
          label={t('WEATHER消息')}
          value={state.input}
          onChangeText={text => (state.input = text)}
          autoCapitalize="sentences"
          returnKeyType="send"
          blurOnSubmit={false}
          onSubmitEditing={() => chat.sendTyped()}
        />
      </View>
      <Icon picture="send" label={t('WEATHER发送')} onPress={() => chat.sendTyped()} keepsKeyboard testID="send" />
      <Icon
        picture="add"
        label={t('WEATHER表情')}
        open={state.panel === 'emoji'}
        onPress={() => chat.toggle('emoji')}
      />
    </View>
  );
});

const Signs = ({ signs, perRow, onTap }: { signs: Sign[]; perRow: number; onTap: (place: number) => void }) => (
  <View style={styles.signs}>
    {signs.map(({ name, picture, color }, place) => (
      <Touch key={name()} onPress={() => onTap(place)} style={[styles.sign, { width: `${100 / perRow}%` }]}>
        <Picture name={picture} color={color} size={36} />
        <Text style={styles.signName}>{name()}</Text>
      </Touch>
    ))}
  </View>
);

const kinds: Effect[] = ['sound', 'roboot', 'light'];

const EmojiPanel = ({ chat }: Props) => (
  <ScrollView style={styles.panel} keyboardShouldPersistTaps="handled">
    <Signs signs={emoji} perRow={4} onTap={place => chat.sendEmoji(place)} />
    <View style={styles.line} />
    <Signs
      signs={kinds.map(kind => effects[kind].button)}
      perRow={4}
      onTap={place => (chat.state.effect = kinds[place])}
    />
  </ScrollView>
);

const EffectPicker = observer(({ chat }: Props) => {
  const { effect } = chat.state;
  if (!effect) return null;
  const { button, signs, perRow } = effects[effect];
  return (
    <Sheet visible title={button.name()} onClose={() => (chat.state.effect = undefined)}>
      <Signs signs={signs} perRow={perRow} onTap={place => chat.sendEffect(effect, place)} />
    </Sheet>
  );
});

const SendReply = ({ onPress, ...touch }: TouchProps) => (
  <Icon {...touch} picture="send" onPress={useOnce(onPress, slowDoubleTap).press} />
);

const QuickReplies = observer(({ chat }: Props) => (
  <ScrollView style={styles.panel} keyboardShouldPersistTaps="handled">
    {[...chat.state.quickList.entries()].map(([row, reply]) => (
      <View key={row} style={styles.quick}>
        <View style={styles.fill}>
          <Field
            inCard
            label={`${t('WEATHER快捷回复')} ${row + 1}`}
            maxLength={40}
            value={reply}
            onChangeText={text => chat.typeQuick(row, text)}
            onFocus={() => chat.enterQuick(row)}
            onBlur={() => chat.leaveQuick(row)}
          />
        </View>
        <SendReply label={`${t('WEATHER发送')} ${row + 1}`} onPress={() => chat.sendText(reply)} />
      </View>
    ))}
  </ScrollView>
));

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.page },
  fill: { flex: 1 },
  head: { flexDirection: 'row', alignItems: 'center', paddingLeft: 6, paddingRight: 50, backgroundColor: colors.card },
  partner: { flex: 1, fontSize: font.text, fontWeight: '700', textAlign: 'center' },
  icon: { width: 44, height: 48, alignItems: 'center', justifyContent: 'center' },
  messages: { flexGrow: 1, justifyContent: 'flex-end', paddingHorizontal: space, paddingVertical: 10 },
  time: { marginVertical: 6, fontSize: font.small, color: colors.quiet, textAlign: 'center' },
  entry: { marginVertical: 5, alignItems: 'flex-start' },
  ownEntry: { alignItems: 'flex-end' },
  emoji: { width: 50, height: 50 },
  bubble: { maxWidth: '66%', minHeight: 40, paddingHorizontal: 13, paddingVertical: 9, borderRadius: radius.card },
  ownBubble: { backgroundColor: '#b9ebc0', borderTopRightRadius: 2 },
  theirBubble: { backgroundColor: colors.card, borderTopLeftRadius: 2 },
  words: { fontSize: font.text, lineHeight: 22 },
  foot: { flexShrink: 1, maxHeight: '75%', backgroundColor: colors.card },
  bar: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: 4, paddingVertical: 8 },
  panel: { flexGrow: 0, borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.line },
  line: { height: StyleSheet.hairlineWidth, marginHorizontal: space, backgroundColor: colors.line },
  signs: { flexDirection: 'row', flexWrap: 'wrap', paddingVertical: 4 },
  sign: { alignItems: 'center', gap: 2, paddingVertical: 8 },
  signName: { fontSize: font.small, color: colors.quiet },
  quick: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingLeft: space, paddingRight: 4 },
});
