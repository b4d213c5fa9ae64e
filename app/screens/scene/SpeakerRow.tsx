/*
 * Draws the speakers of a scene as a scrolling row of tiles, while the selection itself lives in
 * the chat's store. A tap on a speaker calls `selectSpeaker`, and the changed `speakerId` comes
 * back through the store and moves the gold ring. The dice tile goes round the selection: it sends
 * an empty message for RANDOM_PARTICIPANT straight away.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, shade, space } from '../../../design/theme.ts';
import { HorizontalScroller } from '../../components/layout/HorizontalScroller.tsx';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { Gradient } from '../../components/pictures/Gradient.tsx';
import { t } from '../../i18n/translation.ts';
import type { SceneChat } from '../../services/chat/scene/SceneChat.ts';
import { NARRATOR_PARTICIPANT, RANDOM_PARTICIPANT } from '../../services/chat/scene/script.ts';
import { shortNameAmong } from '../../services/utils/text.ts';
import { colourOf } from './SceneView.ts';

/** Chooses who speaks next. The first tile also requests a line, from any speaker. */
export function SpeakerRow({ chat }: { chat: SceneChat }) {
  const selected = useStore(chat.store, (state) => state.speakerId);
  const names = chat.params.participants.map(({ charCard }) => charCard.data.name);
  // Blocks the random tile alone, because that one sends a message at once. The speaker tiles stay
  // enabled in the other phases, as they just change the selection.
  const isUsersTurn = useStore(chat.store, ({ phase }) => phase === "user's turn");
  // The narrator is put before the participants, so a participant's place is its index less 1, as
  // other users of `colourOf` count it. The first participant has index 1 and gets colourOf(0).
  // The narrator gets colourOf(-1), where the remainder is no valid index, so the fallback to the
  // first colour applies. These colours show just on tiles without a picture; the others get a
  // dark shade.
  return (
    <HorizontalScroller role="radiogroup" aria-label={t('Speaker')} contentContainerStyle={styles.row}>
      <Press
        disabled={!isUsersTurn}
        onPress={() => void chat.sendMessage('', RANDOM_PARTICIPANT)}
        style={[styles.tile, styles.random]}
      >
        <Icon name="mdi:dice-multiple" size={30} color={colour.primary} />
        <Text as="small" boxed numberOfLines={1} style={styles.name}>
          {t('Random')}
        </Text>
      </Press>
      {[NARRATOR_PARTICIPANT, ...chat.params.participants].map(({ id, imageName, charCard }, index) => {
        const name = id === NARRATOR_PARTICIPANT.id ? t('Narrator') : shortNameAmong(charCard.data.name, names);
        return (
          <Press
            key={id}
            role="radio"
            aria-checked={id === selected}
            aria-label={name}
            onPress={() => chat.selectSpeaker(id)}
            style={styles.tile}
          >
            <AppImage source={imageName} fallback="default_character_img.jpg" style={styles.picture} />
            <Gradient colors={['transparent', imageName ? shade(0.85) : colourOf(index - 1)]} style={styles.shade} />
            <Text as="small" boxed numberOfLines={1} style={[onPicture, styles.name]}>
              {name}
            </Text>
            {id === selected ? <View style={styles.selected} /> : null}
          </Press>
        );
      })}
    </HorizontalScroller>
  );
}

/**
 * The selection ring reaches 1 beyond the tile on all sides: 70 by 70 with a corner of 19.
 */
const SIDE = 68;
const CORNER = 18;

/**
 * The tile doesn't clip its content, so the picture and the shade repeat its corner radius.
 */
const styles = StyleSheet.create({
  row: { gap: space.s, paddingHorizontal: space.m, paddingVertical: space.s },
  tile: {
    width: SIDE,
    height: SIDE,
    alignItems: 'center',
    justifyContent: 'flex-end',
    padding: 2,
    paddingBottom: 5,
    borderRadius: CORNER,
  },
  random: {
    justifyContent: 'space-between',
    paddingTop: 8,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
  },
  // Outside the tile, so that the layout doesn't change.
  selected: { position: 'absolute', inset: -1, borderRadius: CORNER + 1, borderWidth: 3, borderColor: colour.gold },
  picture: { ...StyleSheet.absoluteFill, borderRadius: CORNER },
  shade: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    height: 40,
    borderBottomLeftRadius: CORNER,
    borderBottomRightRadius: CORNER,
  },
  name: { color: colour.text, textAlign: 'center', maxWidth: '100%' },
});
