/** The chat: the partner's account, the messages, and the input bar with panels for emoji and quick replies. */
import { observer } from 'mobx-react-lite';
import { memo, useRef } from 'react';
import { FlatList, ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { t } from '../../../shell/i18n';
import { Field } from '../../../widgets/entry/Field';
import { Sheet } from '../../../widgets/overlay/Sheet';
import { Icon, type IconName } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font, radius, cardPadding } from '../../../widgets/theme';
import { Touch, type TouchProps } from '../../../widgets/Touch';
import { useDoubleTapGuard } from '../../../widgets/useDoubleTapGuard';
import { slowDoubleTapTime } from '../../../widgets/overlay/shield';
import { type ChatEntry, entryTypes } from '../../kit/chat/ChatHistory';
import type { Chat, Effect } from './Chat';
import type { Interaction } from './Interaction';
import { effects, emoji, type PickerItem } from './emoji';

interface Props {
  chat: Chat;
}

export const ChatView = observer(({ screen }: { screen: Interaction }) => {
  const { chat } = screen;
  const { bottom } = useSafeAreaInsets();
  return (
    <View style={styles.page}>
      <View style={styles.header}>
        <ChatIconButton icon="unlink" label={t('WEATHER解除')} onPress={() => screen.cancel()} />
        <Text role="heading" numberOfLines={1} style={styles.partner}>
          {screen.state.linkData.userPhone}
        </Text>
      </View>
      <Messages chat={chat} />
      <View style={[styles.footer, { paddingBottom: bottom }]}>
        <InputBar chat={chat} />
        {chat.state.panel === 'emoji' ? <EmojiPanel chat={chat} /> : null}
        {chat.state.panel === 'quick' ? <QuickReplies chat={chat} /> : null}
      </View>
      <EffectPicker chat={chat} />
    </View>
  );
});

const ChatIconButton = ({ icon, expanded, ...touchProps }: TouchProps & { icon: IconName }) => (
  <Touch {...touchProps} expanded={expanded} style={styles.icon}>
    <Icon name={icon} size={26} color={expanded || icon === 'send' ? colors.accent : colors.quiet} />
  </Touch>
);

/** The list is inverted, so that a long history opens at its end and older messages are only rendered when needed. */
const Messages = observer(({ chat }: Props) => {
  const entries = chat.history.state.messageList;
  const list = useRef<FlatList<ChatEntry>>(null);
  const previousCount = useRef(0);
  return (
    <FlatList
      ref={list}
      inverted
      data={[...entries].reverse()}
      // The position from the start, because it stays the same when a message is added.
      keyExtractor={(_, indexFromEnd) => String(entries.length - indexFromEnd)}
      renderItem={({ item }) => <ChatEntryView entry={item} />}
      initialNumToRender={20}
      onContentSizeChange={() => {
        // The offset of the newest message is 0, because the list is inverted.
        if (entries.length > previousCount.current) list.current?.scrollToOffset({ offset: 0, animated: true });
        previousCount.current = entries.length;
      }}
      style={styles.fill}
      contentContainerStyle={styles.messages}
    />
  );
});

const ChatEntryView = memo(({ entry }: { entry: ChatEntry }) => {
  const { type, message } = entry;
  const isOwn = type === entryTypes.own;
  const isTime = !isOwn && type !== entryTypes.received;
  if (isTime) return <Text style={styles.time}>{message}</Text>;
  const isEmoji = entry.emoji === 1;
  // The message is then a position in the list of emoji.
  const emojiItem = isEmoji ? emoji[Number(message)] : undefined;
  return (
    <View style={[styles.entry, isOwn && styles.ownEntry]} testID={isOwn ? 'own' : 'received'}>
      {isEmoji ? (
        <View accessible role="img" aria-label={emojiItem?.name()} style={styles.emoji}>
          {emojiItem ? <Icon name={emojiItem.icon} color={emojiItem.color} size={50} /> : null}
        </View>
      ) : (
        <View style={[styles.bubble, isOwn ? styles.ownBubble : styles.theirBubble]}>
          <Text style={styles.messageText}>{message}</Text>
        </View>
      )}
    </View>
  );
});

const InputBar = observer(({ chat }: Props) => {
  const { state } = chat;
  return (
    <View style={styles.bar}>
      <ChatIconButton
        icon="quickReply"
        label={t('WEATHER快捷回复')}
        expanded={state.panel === 'quick'}
        onPress={() => chat.togglePanel('quick')}
      />
      <View style={styles.fill}>
        <Field
          hideLabel
          label={t('WEATHER消息')}
          value={state.input}
          onChangeText={text => (state.input = text)}
          autoCapitalize="sentences"
          returnKeyType="send"
          blurOnSubmit={false}
          onSubmitEditing={() => chat.sendText(state.input)}
        />
      </View>
      <ChatIconButton
        icon="send"
        label={t('WEATHER发送')}
        onPress={() => chat.sendText(state.input)}
        keepsKeyboard
        testID="send"
      />
      <ChatIconButton
        icon="add"
        label={t('WEATHER表情')}
        expanded={state.panel === 'emoji'}
        onPress={() => chat.togglePanel('emoji')}
      />
    </View>
  );
});

const ItemGrid = ({
  items,
  columns,
  onSelect,
}: {
  items: PickerItem[];
  columns: number;
  onSelect: (index: number) => void;
}) => (
  <View style={styles.itemGrid}>
    {items.map(({ name, icon, color }, index) => (
      <Touch key={name()} onPress={() => onSelect(index)} style={[styles.item, { width: `${100 / columns}%` }]}>
        <Icon name={icon} color={color} size={36} />
        <Text style={styles.itemName}>{name()}</Text>
      </Touch>
    ))}
  </View>
);

const effectNames: Effect[] = ['sound', 'roboot', 'light'];

const EmojiPanel = ({ chat }: Props) => (
  <ScrollView style={styles.panel} keyboardShouldPersistTaps="handled">
    <ItemGrid items={emoji} columns={4} onSelect={index => chat.sendEmoji(index)} />
    <View style={styles.line} />
    <ItemGrid
      items={effectNames.map(name => effects[name].button)}
      columns={4}
      onSelect={index => (chat.state.effectPicker = effectNames[index])}
    />
  </ScrollView>
);

const EffectPicker = observer(({ chat }: Props) => {
  const { effectPicker: effect } = chat.state;
  if (!effect) return null;
  const { button, items, columns } = effects[effect];
  return (
    <Sheet visible title={button.name()} onClose={() => (chat.state.effectPicker = undefined)}>
      <ItemGrid items={items} columns={columns} onSelect={index => chat.sendEffect(effect, index)} />
    </Sheet>
  );
});

/** The button that sends a quick reply. Ignores the second tap of a double tap, which would send it again. */
function SendReplyButton({ onPress, ...touchProps }: TouchProps) {
  const guard = useDoubleTapGuard(onPress, slowDoubleTapTime);
  return <ChatIconButton {...touchProps} icon="send" onPress={guard.press} />;
}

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
            onChangeText={text => chat.changeReply(row, text)}
            onFocus={() => chat.startEditingReply(row)}
            onBlur={() => chat.finishEditingReply(row)}
          />
        </View>
        <SendReplyButton label={`${t('WEATHER发送')} ${row + 1}`} onPress={() => chat.sendText(reply)} />
      </View>
    ))}
  </ScrollView>
));

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.page },
  fill: { flex: 1 },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingLeft: 6,
    paddingRight: 50,
    backgroundColor: colors.card,
  },
  partner: { flex: 1, fontSize: font.text, fontWeight: '700', textAlign: 'center' },
  icon: { width: 44, height: 48, alignItems: 'center', justifyContent: 'center' },
  messages: { flexGrow: 1, justifyContent: 'flex-end', paddingHorizontal: cardPadding, paddingVertical: 10 },
  time: { marginVertical: 6, fontSize: font.small, color: colors.quiet, textAlign: 'center' },
  entry: { marginVertical: 5, alignItems: 'flex-start' },
  ownEntry: { alignItems: 'flex-end' },
  emoji: { width: 50, height: 50 },
  bubble: { maxWidth: '66%', minHeight: 40, paddingHorizontal: 13, paddingVertical: 9, borderRadius: radius.card },
  ownBubble: { backgroundColor: '#b9ebc0', borderTopRightRadius: 2 },
  theirBubble: { backgroundColor: colors.card, borderTopLeftRadius: 2 },
  messageText: { fontSize: font.text, lineHeight: 22 },
  footer: { flexShrink: 1, maxHeight: '75%', backgroundColor: colors.card },
  bar: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: 4, paddingVertical: 8 },
  panel: { flexGrow: 0, borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.line },
  line: { height: StyleSheet.hairlineWidth, marginHorizontal: cardPadding, backgroundColor: colors.line },
  itemGrid: { flexDirection: 'row', flexWrap: 'wrap', paddingVertical: 4 },
  item: { alignItems: 'center', gap: 2, paddingVertical: 8 },
  itemName: { fontSize: font.small, color: colors.quiet },
  quick: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingLeft: cardPadding, paddingRight: 4 },
});
