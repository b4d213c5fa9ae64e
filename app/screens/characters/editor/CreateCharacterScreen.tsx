/*
 * Hosts the character editor: it creates one CharacterEditor per mounted screen and hands it to
 * the tabs and dialogs through a provider. Opening the editor fills the state, and until isLoaded
 * is set a spinner stands in for the tabs and the buttons below them. The active tab is looked up
 * by name and draws itself from the shared state, so switching tabs loses no text held there.
 * Saving and importing report back through callbacks that navigate away.
 */
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useRef, useState } from 'react';
import { ActivityIndicator, type ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../../design/Button.tsx';
import { IconButton } from '../../../../design/IconButton.tsx';
import { colour, edge, space } from '../../../../design/theme.ts';
import { Body } from '../../../components/layout/Body.tsx';
import { Header } from '../../../components/layout/Header.tsx';
import { Screen } from '../../../components/layout/Screen.tsx';
import { disableDrawerOnEntry } from '../../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../../components/navigation/routes.ts';
import { Spinner } from '../../../components/pictures/Spinner.tsx';
import { t } from '../../../i18n/translation.ts';
import { CharacterEditor } from '../../../services/characters/editor/CharacterEditor.ts';
import { isVideo } from '../../../services/utils/pickedImages.ts';
import { Advanced } from './Advanced.tsx';
import { Appearance } from './Appearance.tsx';
import { CoreInfo } from './CoreInfo.tsx';
import { EditorDialogs } from './EditorDialogs.tsx';
import { imageSource } from './imageSource.ts';
import { TabBar } from './TabBar.tsx';
import { EditorProvider, useEditor, useEditorState } from './useEditor.ts';

/**
 * The keys are the values that activeTab may take. A tab name without an entry here would leave
 * Content with no component to render.
 */
const TABS = { 'Core Info': CoreInfo, Appearance, Advanced };

/** Edits a new character, or one of the user's characters. */
export default function CreateCharacterScreen({ navigation, route }: ScreenProps<'CreateCharacterScreen'>) {
  // The initialiser runs once per mount, so the editor and its state survive renders. Later
  // changes to the route parameters do not replace it. Without a characterId the editor receives
  // 0.
  const [editor] = useState(
    () =>
      new CharacterEditor({
        characterId: route.params?.characterId ?? 0,
        // The user may have left the screen meanwhile.
        onSaved: () => navigation.isFocused() && navigation.goBack(),
        // An import returns to the selection screen, whereas a save goes back just one step. Both
        // are skipped when another screen has the focus, since navigating then would move the user
        // away from it.
        onImported: () => navigation.isFocused() && navigation.popTo('CharacterSelectionScreen'),
      }),
  );
  // The void keeps the effect from returning a value that React would take for a cleanup function.
  useEffect(() => void editor.open(), [editor]);
  useFocusEffect(
    useCallback(() => {
      // Options are loaded at each focus, not just on mounting, so a return from another screen
      // reads them again. A failure is logged and does not stop the editor.
      editor.loadOptions().catch(console.error);
      // The cleanup runs when the screen loses focus as well as when it unmounts. The useCallback
      // matters: a new function on each render would close and reload during typing.
      return () => void editor.close();
    }, [editor]),
  );
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  // This component renders the provider and so stands above it. It therefore reads the store
  // directly instead of through useEditorState.
  const background = useStore(editor.state, ({ chatBackgroundImage }) => imageSource(chatBackgroundImage));
  // Screen gets a still picture here: a video background, like a missing one, is replaced by the
  // default.
  const picture = background && !isVideo(background) ? background : 'default_character_bg.jpg';
  const isLoaded = useStore(editor.state, (state) => state.isLoaded);
  const isSaving = useStore(editor.state, (state) => state.isSaving);
  return (
    <EditorProvider value={editor}>
      <Screen picture={picture} cover={0.75}>
        <Header
          title={t('Create Character')}
          text={t('Create your own character to talk to!')}
          onBack={navigation.goBack}
        >
          {isSaving ? (
            <View style={styles.saving}>
              <ActivityIndicator size={28} color={colour.primary} />
            </View>
          ) : (
            <IconButton icon="ph:floppy-disk" label={t('Save')} onPress={() => void editor.onSaveChar()} />
          )}
        </Header>
        {isLoaded ? (
          <>
            <TabBar />
            <Content />
            <View style={styles.actions}>
              <Button share kind="quiet" icon="ph:share-network" onPress={() => void editor.openShareModal()}>
                {t('Share')}
              </Button>
              <Button share busy={isSaving} onPress={() => void editor.onSaveChar()}>
                {t('Save')}
              </Button>
            </View>
          </>
        ) : (
          <Spinner fills />
        )}
      </Screen>
      <EditorDialogs />
    </EditorProvider>
  );
}

function Content() {
  const { core } = useEditor();
  // The capital letter is needed, as JSX treats a lower-case tag as a built-in element.
  const Tab = TABS[useEditorState((state) => state.activeTab)];
  const scroller = useRef<ScrollView>(null);
  // Subscribing avoids a render for each request to scroll. The returned function unsubscribes on
  // unmounting.
  useEffect(
    () =>
      core.state.subscribe((now, before) => {
        // A counter lets repeated requests be told apart: going from 2 to 3 scrolls to the top,
        // while a change of text leaves 3 on both sides and does nothing.
        if (now.scrollToTopCount !== before.scrollToTopCount) scroller.current?.scrollTo({ y: 0, animated: true });
      }),
    [core],
  );
  return (
    <Body aboveButtons ref={scroller} gap={space.m} keyboardShouldPersistTaps="handled">
      <Tab />
    </Body>
  );
}

const styles = StyleSheet.create({
  saving: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  actions: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: space.m,
    paddingTop: space.xs,
    paddingHorizontal: edge.screen,
    paddingBottom: space.l,
  },
});
