/*
 * Shows a shortened text summary of the scene being edited, with two notes about loading and
 * saving below it. Four fields picked from the editor's store go through summariseScene, and the
 * result is cut before it is drawn.
 */
import { useDeferredValue } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { Text } from '../../../design/Text.tsx';
import { onPicture, space } from '../../../design/theme.ts';
import { Hint } from '../../components/layout/Hint.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { t } from '../../i18n/translation.ts';
import type { SceneEditor } from '../../services/roleplay/SceneEditor.ts';
import { summariseScene } from '../../services/roleplay/sceneSummary.ts';
import { shortenString } from '../../services/utils/text.ts';

/** Limit, because a very long text would be rendered again after each typed letter. */
const MAX_LENGTH = 10_000;

/** The description in the prompt for the model. */
export function SceneOutline({ editor }: { editor: SceneEditor }) {
  // useShallow compares the four fields one by one. The selector builds a new object at each call,
  // which would otherwise count as a change even when only the scene's name was edited.
  const scene = useStore(
    editor.state,
    useShallow(({ basicMode, basicCharacters, participants, description }) => ({
      basicMode,
      basicCharacters,
      participants,
      description,
    })),
  );
  // While someone types, this first uses the previous scene and catches up in a render of lower
  // priority.
  const summary = summariseScene(useDeferredValue(scene));
  return (
    <Section title={t('Summary')} gap={space.m}>
      <Text as="note" style={onPicture}>
        {shortenString(summary, MAX_LENGTH)}
      </Text>
      <Hint>{t('Long descriptions take longer to load the first time.')}</Hint>
      <Text as="note" style={onPicture}>
        {t('Click the "save" icon at the top right to save your scene!')}
      </Text>
    </Section>
  );
}
