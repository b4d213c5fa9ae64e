/*
 * Edits who takes part in a scene, in one of two modes kept in the editor's state. In basic mode
 * the characters are a plain list of names and descriptions typed here; otherwise they are
 * participants chosen from the library and shown as faces. The components read the lists from the
 * editor's store and change them through its methods, so no copy is kept locally. The section's
 * buttons switch between the modes, and an error from the editor is shown above either list.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { Field } from '../../components/controls/Field.tsx';
import { SelectCharacters } from '../../components/controls/SelectCharacters.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { Panel } from '../../components/overlays/Panel.tsx';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { FACE } from '../../components/pictures/Portrait.tsx';
import { t } from '../../i18n/translation.ts';
import type { SceneEditor } from '../../services/roleplay/SceneEditor.ts';
import { SmallRound } from './SmallRound.tsx';

interface Props {
  editor: SceneEditor;
}

/** The participants: characters of the library, or the scene's own ones. */
export function SceneCharacters({ editor }: Props) {
  const isBasic = useStore(editor.state, (state) => state.basicMode);
  const error = useStore(editor.state, (state) => state.charactersError);
  // The plus button belongs to basic mode alone, since the other mode has its own tile for adding.
  // The swap button passes the opposite of the current mode, so the same button leads there and
  // back.
  const buttons = (
    <>
      {isBasic ? (
        <SmallRound icon="ph:plus" label={t('Add Character')} onPress={() => editor.addBasicCharacter()} />
      ) : null}
      <SmallRound icon="ph:swap" label={t('Switch character mode')} onPress={() => editor.switchBasicMode(!isBasic)} />
    </>
  );
  return (
    <Section title={t('Characters')} end={buttons} gap={space.m}>
      {error ? <Hint tone="error">{error}</Hint> : null}
      {isBasic ? <BasicCharacters editor={editor} /> : <Participants editor={editor} />}
    </Section>
  );
}

/**
 * Basic characters are addressed by position, for the key as well as for changes and removal.
 * After a removal the later ones move up by one; the fields still show the right texts, because
 * their values come from the store. Local state added to a row would stay at its old position,
 * though. A missing description becomes an empty string, which keeps the field controlled.
 */
function BasicCharacters({ editor }: Props) {
  const characters = useStore(editor.state, (state) => state.basicCharacters);
  return characters.map(({ name, description }, at) => (
    <View key={at} role="group" aria-label={name || t('Name')} style={styles.character}>
      <View style={styles.name}>
        <View style={styles.field}>
          <Field
            placeholder={t('Name')}
            value={name}
            onChangeText={(text) => editor.changeBasicCharacter(at, { name: text })}
          />
        </View>
        <IconButton
          icon="ph:x"
          label={`${t('Remove')} ${name}`}
          size={20}
          color={colour.muted}
          onPress={() => editor.removeBasicCharacter(at)}
        />
      </View>
      <Field
        multiline
        placeholder={t('Character description')}
        value={description ?? ''}
        onChangeText={(text) => editor.changeBasicCharacter(at, { description: text })}
        style={styles.description}
      />
    </View>
  ));
}

/**
 * Here the key is the participant's id, so a face stays with its element when an earlier one goes,
 * but removal still passes the position. The last tile is not a participant: it opens the
 * selection.
 */
function Participants({ editor }: Props) {
  const participants = useStore(editor.state, (state) => state.participants);
  // The panel is mounted only while this is true, so each opening starts with the current
  // participants as its initial selection.
  const [isAdding, setAdding] = useState(false);
  return (
    <View style={styles.people}>
      {participants.map(({ id, imageName, charCard }, at) => (
        <Participant
          key={id}
          image={imageName}
          label={`${t('Remove')} ${charCard.data.name}`}
          onPress={() => editor.removeCharacter(at)}
        />
      ))}
      <Participant
        image="default_character_img.jpg"
        label={t('Add Participant')}
        adds
        onPress={() => setAdding(true)}
      />
      {isAdding ? <AddParticipant editor={editor} onClose={() => setAdding(false)} /> : null}
    </View>
  );
}

/**
 * Describes a tile that stands either for a participant, where a press removes it, or for adding
 * one.
 */
interface ParticipantProps {
  image: string;
  /**
   * Spoken in place of any visible text: the tile itself shows just a picture and a sign.
   */
  label: string;
  /** A button to add a participant. */
  adds?: boolean;
  onPress: () => void;
}

/**
 * The whole tile is the button; the badge in its corner merely shows what a press does, a plus for
 * adding and a cross for removing. A press on a face therefore removes that participant at once,
 * without a question.
 */
const Participant = ({ image, label, adds, onPress }: ParticipantProps) => (
  <Press aria-label={label} onPress={onPress} style={styles.person}>
    <AppImage
      source={image}
      side={160}
      fallback="default_character_img.jpg"
      focus={FACE}
      style={[styles.face, adds && styles.nobody]}
    />
    <View style={[styles.badge, adds && styles.adds]}>
      <Icon name={adds ? 'ph:plus-bold' : 'ph:x-bold'} size={12} />
    </View>
  </Press>
);

function AddParticipant({ editor, onClose }: Props & { onClose: () => void }) {
  const { library, participants } = useStore(editor.state);
  // The selection arrives as a list of ids, of which the first is used. With an empty list nothing
  // is added, but the panel closes all the same.
  const add = ([id]: string[]) => {
    if (id) editor.addCharacter(id);
    onClose();
  };
  return (
    <Panel title={t('Add Participant')} onClose={onClose}>
      <SelectCharacters chars={library} initiallySelected={participants.map(({ id }) => id)} onSelect={add} />
    </Panel>
  );
}

/**
 * The badge sticks out of the tile by 6 at the top and right. Of the gap of 14 between tiles, 8
 * remain free beside it, so a smaller gap would bring it close to the neighbouring face.
 */
const styles = StyleSheet.create({
  character: { gap: space.s },
  name: { flexDirection: 'row', alignItems: 'center' },
  field: { flex: 1 },
  description: { minHeight: 72 },
  people: { flexDirection: 'row', flexWrap: 'wrap', gap: 14 },
  person: { width: 80, height: 80 },
  face: { width: 80, height: 80, borderRadius: radius.l },
  nobody: { opacity: 0.45 },
  badge: {
    position: 'absolute',
    top: -6,
    right: -6,
    width: 26,
    height: 26,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 13,
    borderWidth: 2,
    borderColor: colour.night,
    backgroundColor: colour.sheet,
  },
  adds: { backgroundColor: colour.mine },
});
