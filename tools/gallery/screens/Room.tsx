/*
 * Frames a conversation for the gallery's chat screens: the messages fill the screen, a header
 * floats over them and a composer sits below. The caller passes messages as children, oldest
 * first, and this component turns them into a list that starts at its newest end. It keeps the
 * draft and the menu flag itself, while the busy state and the add button belong to the caller.
 */
import { Children, type ReactElement, type ReactNode, useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { Composer, ComposerCover } from '../../../app/components/Composer.tsx';
import { IconButton } from '../../../app/components/IconButton.tsx';
import { Menu } from '../../../app/components/Menu.tsx';
import { Screen } from '../../../app/components/Screen.tsx';
import { SettingButton } from '../../../app/components/SettingButton.tsx';
import { Text } from '../../../app/components/Text.tsx';
import { colour, elevation, radius, space } from '../../../app/components/theme.ts';

interface Props {
  picture: string;
  name: string;
  /**
   * Goes to the composer and also lays a Stop cover over it, whose press does nothing here.
   */
  busy?: boolean;
  onAdd?: () => void;
  /**
   * Each child becomes one list item, so wrapping several messages in a fragment makes them a
   * single item.
   */
  children: ReactNode;
}

const nothing = () => {};

/**
 * An inverted list draws its first item at the bottom, so the children are reversed: A, B, C
 * becomes C, B, A, and C ends up just above the composer. Children.toArray drops null and booleans
 * and gives each element a key, which FlatList uses by default. The cast holds as long as callers
 * pass elements; a bare string would stay a string and fail to render inside a View on a phone.
 */
export function Room({ picture, name, busy, onAdd = nothing, children }: Props) {
  // Sending just empties the draft; no message is added, since the talk comes from the caller.
  const [draft, setDraft] = useState('');
  const [menu, setMenu] = useState(false);
  return (
    <Screen picture={picture} cover={0.7}>
      <View style={styles.list}>
        <FlatList
          inverted
          data={Children.toArray(children).reverse()}
          renderItem={({ item }) => item as ReactElement}
          contentContainerStyle={styles.talk}
        />
      </View>
      <View style={styles.header}>
        <View style={styles.title}>
          <IconButton icon="ph:caret-left" label="Back" />
          <Text as="label">{name}</Text>
          <IconButton icon="ph:pencil-simple" label="Rename" size={18} color={colour.muted} />
        </View>
        <IconButton icon="ph:dots-three-vertical" label="Menu" backed onPress={() => setMenu(true)} />
      </View>
      <Menu visible={menu} onClose={() => setMenu(false)}>
        <SettingButton name="New Chat From Here" iconName="ph:copy" action={nothing} />
        <SettingButton name="Set as Default" iconName="ph:star-fill" iconColor="gold" action={nothing} />
        <SettingButton name="Export Convo History" iconName="ph:export" action={nothing} disabled />
        <SettingButton
          name="Delete Selected"
          iconName="ph:trash"
          textColor="tomato"
          iconColor="tomato"
          action={nothing}
          borderNone
        />
      </Menu>
      <View style={styles.foot}>
        <Composer
          value={draft}
          onChangeText={setDraft}
          onSend={() => setDraft('')}
          onAdd={onAdd}
          busy={busy}
          tools={<IconButton icon="ph:waveform" label="Voice chat" color={colour.secondaryText} />}
          cover={
            busy ? (
              <ComposerCover icon="ph:stop-fill" onPress={nothing}>
                Stop
              </ComposerCover>
            ) : null
          }
        />
      </View>
    </Screen>
  );
}

/**
 * Inversion flips the list's content, so the bottom padding of 84 shows at the top. It matches the
 * point where the mask becomes opaque, which lets the oldest message scroll clear of the header.
 * In a list 600 high the messages are fully visible from 84 to 584. The mask sits on the outer
 * View, which isn't flipped, and needs the cast because React Native's style types don't know
 * maskImage.
 */
const styles = StyleSheet.create({
  // The talk fades out under the header and above the composer.
  list: {
    flex: 1,
    maskImage: 'linear-gradient(transparent 24px, black 84px, black calc(100% - 16px), transparent)',
  } as object,
  talk: { flexGrow: 1, gap: space.l, paddingHorizontal: space.l, paddingTop: space.m, paddingBottom: 84 },
  header: { position: 'absolute', top: 12, left: 12, right: 12, flexDirection: 'row', justifyContent: 'space-between' },
  title: {
    flexDirection: 'row',
    alignItems: 'center',
    borderRadius: radius.full,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    ...elevation.card,
  },
  foot: { marginBottom: 25 },
});
