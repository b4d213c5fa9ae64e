/*
 * Lists the scenes in two tabs, templates and the user's own, above a background that follows the
 * selection. A SceneList holds the tab, the selection, the scenes and the characters; the screen
 * renders its state and sends presses back to it. Editing opens the scene editor with a scene or
 * with null, while starting first asks the list for chat parameters and then navigates. The list
 * is loaded again whenever the screen gets the focus, so changes made in the editor can show up on
 * return.
 */
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../../design/IconButton.tsx';
import { motion, shade, space } from '../../../design/theme.ts';
import { Body } from '../../components/layout/Body.tsx';
import { EmptyState } from '../../components/layout/EmptyState.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { ModelHint } from '../../components/layout/ModelHint.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { Gradient } from '../../components/pictures/Gradient.tsx';
import { t } from '../../i18n/translation.ts';
import type { RoleplayScene } from '../../services/database/RoleplaySceneTable.ts';
import { getParticipantImgs } from '../../services/roleplay/participants.ts';
import { findBackground, type ListedScene, SceneList } from '../../services/roleplay/SceneList.ts';
import { withAddresses } from '../../services/roleplay/scenePictures.ts';
import { TEMPLATE_SCENES } from '../../services/roleplay/TEMPLATE_SCENES.ts';
import { SceneCard } from './SceneCard.tsx';
import { Tabs } from './Tabs.tsx';

/** Added to an emoji, so that it is shown in colour. */
const EMOJI_STYLE = '\uFE0F';
/**
 * Passed through t() when rendered, so the English text is also the key of its translation.
 */
const NO_SCENES = 'You have no scenes. (You can also start by editing one of the templates)';

/** The user's scenes, and templates. The picture of the selected one is the background. */
export default function RoleplayScreen({ navigation }: ScreenProps<'RoleplayScreen'>) {
  const [list] = useState(() => new SceneList());
  const state = useStore(list.state);
  const [isFolded, setFolded] = useState(false);
  // useCallback is needed here: with a new function on each render, the focus effect would run
  // again after every render, and each load that changes the state would cause the next one.
  useFocusEffect(useCallback(() => void list.load(), [list]));

  const edit = (inputScene: RoleplayScene | null) => navigation.navigate('CreateRoleplayScreen', { inputScene });
  // A falsy result from startRoleplay leaves the user on this screen. The focus is checked after
  // the wait, since the user may have gone elsewhere in the meantime and should not be pulled into
  // a chat.
  const start = async (scene: ListedScene) => {
    const params = await list.startRoleplay(scene);
    if (params && navigation.isFocused()) navigation.navigate('GroupChatScreen', params);
  };
  // The card properties that templates and own scenes have in common. The selection is compared by
  // id, so it does not depend on which tab is open.
  const common = ({ id, name, description }: RoleplayScene) => ({
    name,
    description,
    selected: id === state.selectedId,
    onSelect: () => list.select(id),
  });
  // The key on the body ties it to the open tab: switching tabs mounts a new body, so the new list
  // starts at its top instead of keeping the other one's scroll position.
  return (
    <Screen picture={findBackground(state)} cover={0}>
      <Gradient colors={HEAD} style={styles.head} />
      <Header title={t('Roleplay')} text={t('Roleplay with Veyra 😈') + EMOJI_STYLE} onBack={navigation.goBack}>
        <IconButton icon="ph:plus-circle" label={t('Create Scene')} size={28} onPress={() => edit(null)} />
      </Header>
      <View style={[styles.open, isFolded && styles.folded]} />
      <View style={styles.list}>
        <Gradient colors={FOOT} style={styles.foot} />
        <View style={styles.tabs}>
          <Tabs
            tabs={TABS.map((tab) => ({ ...tab, label: t(tab.label) }))}
            open={state.tab}
            onChoose={(tab) => list.openTab(tab)}
          />
          <IconButton
            icon={isFolded ? 'ph:arrows-in-line-vertical' : 'ph:arrows-out-line-vertical'}
            label={t(isFolded ? 'Show more of the picture' : 'Show more scenes')}
            onPress={() => setFolded(!isFolded)}
            style={styles.fold}
          />
        </View>
        <Body gap={space.m} key={state.tab}>
          {state.needsModel ? (
            <ModelHint onChoose={() => navigation.navigate('InferenceSettingsScreen')}>
              {t('Scenes need a language model on this device.')}
            </ModelHint>
          ) : null}
          {state.tab === 'templates'
            ? TEMPLATE_SCENES.map((scene) => (
                <SceneCard key={scene.id} {...common(scene)} image={scene.image} onEdit={() => edit(scene)} />
              ))
            : state.scenes.map((scene) => {
                // The card picture is the scene's image, otherwise the first face, otherwise null.
                // A face used that way is left out of the small row: with faces A, B, C and no
                // image, the card shows A large and B, C below. With an image, all three stay in
                // the row.
                const faces = getParticipantImgs(scene, state.characters);
                const { image } = withAddresses(scene);
                return (
                  <SceneCard
                    key={scene.id}
                    {...common(scene)}
                    image={image ?? faces[0] ?? null}
                    onEdit={() => edit(withAddresses(scene))}
                    own={{
                      characters: scene.numChars,
                      faces: image ? faces : faces.slice(1),
                      onDelete: () => void list.deleteRoleplayScene(scene.id),
                      onStart: () => void start(scene),
                    }}
                  />
                );
              })}
          {state.tab === 'mine' && !state.scenes.length ? (
            <EmptyState icon="ph:mask-happy" action={{ label: t('Create One!'), onPress: () => edit(null) }}>
              {t(NO_SCENES)}
            </EmptyState>
          ) : null}
        </Body>
      </View>
    </Screen>
  );
}

/**
 * The const assertion keeps the names as literal types, so openTab and the comparisons with
 * state.tab are checked against exactly these two. Labels are translated at render time, not when
 * the module loads.
 */
const TABS = [
  { name: 'templates', label: 'Templates' },
  { name: 'mine', label: 'Mine' },
] as const;

const HEAD = [shade(0.75), shade(0)];
/**
 * The foot gradient begins 110 above the list, so its 110px stop falls on the list's upper edge.
 * The picture is thus already darkened to 0.62 behind the tabs and fades out above them.
 */
const FOOT = [shade(0), `${shade(0.24)} 50px`, `${shade(0.62)} 110px`, `${shade(0.85)} 190px`, shade(0.94)];

/**
 * The empty view above the list leaves the picture visible: 272 high, or 72 when folded, which
 * gives the scenes up to 200 more. It may shrink, and the list keeps at least half of the height,
 * so low screens still show scenes. Neither this view nor the foot gradient takes touches.
 */
const styles = StyleSheet.create({
  head: { position: 'absolute', top: 0, left: 0, right: 0, height: 140 },
  open: {
    height: 272,
    flexShrink: 1,
    transitionProperty: 'height',
    transitionDuration: `${motion.touch}ms`,
    pointerEvents: 'none',
  },
  folded: { height: 72 },
  list: { flex: 1, minHeight: '50%' },
  tabs: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', paddingHorizontal: space.xl },
  fold: { marginRight: -space.s },
  // Starts above the tabs.
  foot: { position: 'absolute', top: -110, left: 0, right: 0, bottom: 0, pointerEvents: 'none' },
});
