/*
 * Shows a hub character in a modal panel over a darkened backdrop. The longer texts go through
 * insertNames before they reach the screen, and sections left without text disappear. Nothing is
 * stored or fetched here: the character comes in as a prop, and both downloading and closing are
 * handed back to the caller. The two icon buttons sit outside the scroller, so they stay in reach
 * while the text moves.
 */
import { Modal, ScrollView, StyleSheet, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour as colours, elevation, fadeEdges, onPicture, radius, shade, space } from '../../../design/theme.ts';
import { Glow } from '../../components/pictures/Glow.tsx';
import { Gradient } from '../../components/pictures/Gradient.tsx';
import { Portrait } from '../../components/pictures/Portrait.tsx';
import { t } from '../../i18n/translation.ts';
import type { Persona } from '../../models/User.ts';
import { insertNames } from '../../services/characters/list/insertNames.ts';
import type { HubCharacter } from '../../services/hub/HubCharacter.ts';

interface Props {
  /**
   * An empty source is shown as "Original Character" in the heading.
   */
  character: HubCharacter;
  user: Persona;
  /** Average colour of its picture, shown until that has loaded. */
  colour: string | undefined;
  /**
   * Called by two buttons, the one after the last section and the icon in the corner.
   */
  onDownload: () => void;
  /**
   * Also called when the modal itself asks to close, for example through the Android back button.
   */
  onClose: () => void;
}

/** Details of a character on the hub. */
export function HubCharacterPanel({ character, user, colour, onDownload, onClose }: Props) {
  const { name, source, creator, imageUrl, scenario, tags, notes } = character;
  // insertNames gets a minimal card that holds just the name, because the hub character is not a
  // full card. The tags are shown without this step.
  const read = (text: string) => insertNames(text, { charCard: { data: { name } }, type: 'user' }, user);
  return (
    <Modal transparent animationType="fade" onRequestClose={onClose} aria-label={name}>
      <View style={styles.backdrop}>
        <View style={[styles.panel, { backgroundColor: colour ?? colours.background }]}>
          <Glow source={imageUrl} />
          <Gradient colors={DUSK} style={StyleSheet.absoluteFill} />
          <ScrollView style={styles.scroller} contentContainerStyle={styles.content}>
            <View style={styles.head}>
              <Portrait ring source={imageUrl || null} name={name} size={112} />
              <Text as="title" role="heading" style={[onPicture, styles.centred]}>
                {name}
              </Text>
              <Text as="note">{source ? `${t('From')} ${source}` : t('Original Character')}</Text>
              <Text as="small">{`@${creator}`}</Text>
            </View>
            <Part title="Description">{read(character.description)}</Part>
            <Part title="Personality">{read(character.personality)}</Part>
            <Part title="Scenario">{read(scenario)}</Part>
            <Part title="Greeting">{read(character.greeting)}</Part>
            <Part title="Tags">{tags}</Part>
            <Part small title="Notes">
              {read(notes)}
            </Part>
            <View style={styles.centre}>
              <Button icon="ph:cloud-arrow-down" onPress={onDownload}>
                {t('Download')}
              </Button>
            </View>
          </ScrollView>
          <IconButton
            hasBackground
            icon="ph:cloud-arrow-down"
            label={t('Download')}
            onPress={onDownload}
            style={styles.left}
          />
          <IconButton hasBackground icon="ph:x" label="Close" onPress={onClose} style={styles.right} />
        </View>
      </View>
    </Modal>
  );
}

/** Renders nothing for an empty text. */
function Part({ title, small, children }: { title: string; small?: boolean; children: string }) {
  // The check runs on the text after names were inserted, and text of only spaces or line breaks
  // counts as empty too. Trimming is for the test alone; the text is displayed as it came.
  if (!children.trim()) return null;
  return (
    <View>
      <Text as="label" role="heading" aria-level={2}>
        {t(title)}
      </Text>
      <Text as={small ? 'small' : 'note'}>{children}</Text>
    </View>
  );
}

/**
 * The second stop reaches the strong shade at 40% and the third repeats it, so the remaining 60%
 * stays evenly dark behind the text.
 */
const DUSK = [shade(0.1), `${shade(0.75)} 40%`, shade(0.75)];
/**
 * Without "as const" the position would widen to a plain string, which the style types reject.
 */
const corner = { position: 'absolute', top: space.m } as const;

/**
 * The panel grows with its content up to 85% of the height. From there the scroller, which may
 * shrink but not grow, gives way and scrolls. The hidden overflow clips glow and gradient to the
 * rounded corners.
 */
const styles = StyleSheet.create({
  backdrop: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: space.l,
    backgroundColor: shade(0.7),
  },
  panel: {
    width: '100%',
    maxWidth: 560,
    maxHeight: '85%',
    borderRadius: radius.xl,
    overflow: 'hidden',
    ...elevation.float,
  },
  scroller: { flexGrow: 0, flexShrink: 1, ...fadeEdges(12, 12) },
  content: { gap: space.l, paddingTop: 34, paddingBottom: space.xl, paddingHorizontal: space.xl },
  head: { alignItems: 'center', gap: space.xs },
  centred: { marginTop: space.m, textAlign: 'center' },
  centre: { alignItems: 'center' },
  left: { ...corner, left: space.m },
  right: { ...corner, right: space.m },
});
