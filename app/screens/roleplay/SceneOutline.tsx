import { useDeferredValue } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { Hint } from '../../components/layout/Hint.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { Text } from '../../components/text/Text.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { onPicture, space } from '../../components/theme/theme.ts';
import type { SceneEditor } from '../../services/roleplay/SceneEditor.ts';
import { summariseScene } from '../../services/roleplay/sceneSummary.ts';
import { shortenString } from '../../services/utils/text.ts';

/** Cards may hold whole books, and all of it would be laid out with every letter typed. */
const LONGEST_SHOWN = 10_000;

/** What the model will read. */
export function SceneOutline({ editor }: { editor: SceneEditor }) {
  const { t } = useTranslation();
  const scene = useStore(
    editor.state,
    useShallow(({ basicMode, basicCharacters, participants, description }) => ({
      basicMode,
      basicCharacters,
      participants,
      description,
    })),
  );
  const summary = summariseScene(useDeferredValue(scene));
  return (
    <Section title={t('Summary')} gap={space.m}>
      <Text as="note" style={onPicture}>
        {shortenString(summary, LONGEST_SHOWN)}
      </Text>
      <Hint>{t('Long descriptions take longer to load the first time.')}</Hint>
      <Text as="note" style={onPicture}>
        {t('Click the "save" icon at the top right to save your scene!')}
      </Text>
    </Section>
  );
}
