import { useEffect, useRef, useState } from 'react';
import { ActivityIndicator, type ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../components/controls/IconButton.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { disableDrawerOnEntry } from '../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { useTranslation } from '../../components/text/Translation.tsx';
import { useTranslate } from '../../components/text/useTranslate.ts';
import { colour } from '../../components/theme/theme.ts';
import { SceneEditor, type SceneProblem } from '../../services/roleplay/SceneEditor.ts';
import { SceneCharacters } from './SceneCharacters.tsx';
import { SceneImages } from './SceneImages.tsx';
import { SceneOutline } from './SceneOutline.tsx';
import { SceneReferences } from './SceneReferences.tsx';
import { SceneDescription, SceneName } from './SceneTexts.tsx';

/** Writes a new scene, or one that the user has made. */
export default function CreateRoleplayScreen({ navigation, route }: ScreenProps<'CreateRoleplayScreen'>) {
  const { t } = useTranslation();
  const translate = useTranslate();
  const [editor] = useState(
    () =>
      new SceneEditor({
        inputScene: route.params?.inputScene ?? null,
        translate,
        // The user may have left while the work went on.
        onEnd: () => navigation.isFocused() && navigation.goBack(),
      }),
  );
  useEffect(() => {
    void editor.open();
    return () => void editor.close();
  }, [editor]);
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  const background = useStore(editor.state, (state) => state.chatBackgroundImage);
  const isSaving = useStore(editor.state, (state) => state.isSaving);

  const scroller = useRef<ScrollView>(null);
  const tops = useRef<Partial<Record<SceneProblem, number>>>({});
  const save = async () => {
    const problem = await editor.saveScene();
    if (problem) scroller.current?.scrollTo({ y: tops.current[problem], animated: true });
  };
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
    </Screen>
  );
}

/** The top of what scrolls fades. */
const ABOVE = 24;

const styles = StyleSheet.create({
  save: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  blue: { backgroundColor: colour.tint },
  texts: { gap: 12 },
});
