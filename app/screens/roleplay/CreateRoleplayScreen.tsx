/*
 * Hosts the form for one scene and hands all editing to a single SceneEditor, which the sections
 * below share. The editor is opened when the screen mounts and closed when it unmounts, and a
 * spinner stands in for the form until its state says it is loaded. Saving asks the editor for the
 * first obstacle; if there is one, the form scrolls to the part that has to be corrected, using
 * positions noted during layout.
 */
import { useEffect, useRef, useState } from 'react';
import { ActivityIndicator, type ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour } from '../../../design/theme.ts';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { disableDrawerOnEntry } from '../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { Spinner } from '../../components/pictures/Spinner.tsx';
import { t } from '../../i18n/translation.ts';
import { SceneEditor, type SceneProblem } from '../../services/roleplay/SceneEditor.ts';
import { SceneCharacters } from './SceneCharacters.tsx';
import { SceneImages } from './SceneImages.tsx';
import { SceneOutline } from './SceneOutline.tsx';
import { SceneReferences } from './SceneReferences.tsx';
import { SceneDescription, SceneName } from './SceneTexts.tsx';

/** Edits a new scene, or one of the user's scenes. */
export default function CreateRoleplayScreen({ navigation, route }: ScreenProps<'CreateRoleplayScreen'>) {
  // Created once per mounted screen, so the route's parameters are read on the first render and
  // later changes to them are ignored. Without parameters, or without a scene in them, the editor
  // gets null.
  const [editor] = useState(
    () =>
      new SceneEditor({
        inputScene: route.params?.inputScene ?? null,
        // The user may have left the screen meanwhile.
        onEnd: () => navigation.isFocused() && navigation.goBack(),
      }),
  );
  // The cleanup wraps close() in a function with void, as React expects a cleanup to return
  // nothing and does not wait for a promise.
  useEffect(() => {
    void editor.open();
    return () => void editor.close();
  }, [editor]);
  // What disableDrawerOnEntry returns is passed on to React as the cleanup, so it has to be a
  // function or nothing.
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  // Three narrow selectors instead of the whole state: a change to another field, such as a text
  // being typed, does not render the entire screen again.
  const background = useStore(editor.state, (state) => state.chatBackgroundImage);
  const isLoaded = useStore(editor.state, (state) => state.isLoaded);
  const isSaving = useStore(editor.state, (state) => state.isSaving);

  const scroller = useRef<ScrollView>(null);
  // Kept in a ref, because a new position needs no render; it is read when a save fails.
  const tops = useRef<Partial<Record<SceneProblem, number>>>({});
  const save = async () => {
    const problem = await editor.saveScene();
    // A falsy result means that there is nothing to point at, and the form stays where it is.
    if (problem) scroller.current?.scrollTo({ y: tops.current[problem], animated: true });
  };
  // Gives a wrapper the layout handler for its problem. A part that starts at 300 is stored as
  // 276, so it comes to rest 24 below the upper edge. The position is relative to the parent view,
  // which for name and description is the group of texts at the start of the body. ABOVE is
  // declared further down, but is read only when a layout event arrives.
  const part = (name: SceneProblem) => ({
    onLayout: ({ nativeEvent }: { nativeEvent: { layout: { y: number } } }) => {
      tops.current[name] = nativeEvent.layout.y - ABOVE;
    },
  });
  return (
    <Screen picture={background} cover={0.8}>
      <Header title={t('Create Scene')} text={t('Create a scene for your roleplay')} onBack={navigation.goBack}>
        {isSaving ? (
          <View style={styles.save}>
            <ActivityIndicator size={28} color={colour.primary} />
          </View>
        ) : (
          <IconButton
            icon="ph:floppy-disk"
            label={t('Save')}
            color={colour.primary}
            onPress={() => void save()}
            style={[styles.save, styles.blue]}
          />
        )}
      </Header>
      {isLoaded ? (
        <Body ref={scroller} keyboardShouldPersistTaps="handled">
          <View style={styles.texts}>
            <View {...part('name')}>
              <SceneName editor={editor} />
            </View>
            <View {...part('description')}>
              <SceneDescription editor={editor} />
            </View>
          </View>
          <View {...part('characters')}>
            <SceneCharacters editor={editor} />
          </View>
          <SceneImages editor={editor} />
          <SceneReferences editor={editor} />
          <SceneOutline editor={editor} />
        </Body>
      ) : (
        <Spinner fills />
      )}
    </Screen>
  );
}

/** Space above the content, where it fades out. */
const ABOVE = 24;

/**
 * Spinner and save button share the same 44 by 44 box, so the header does not shift when saving
 * begins or ends.
 */
const styles = StyleSheet.create({
  save: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  blue: { backgroundColor: colour.tint },
  texts: { gap: 12 },
});
