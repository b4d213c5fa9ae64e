import { useDeferredValue } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { Hint } from '../../../components/layout/Hint.tsx';
import { Section } from '../../../components/layout/Section.tsx';
import { Text } from '../../../components/text/Text.tsx';
import { useTranslation } from '../../../components/text/Translation.tsx';
import { onPicture } from '../../../components/theme/theme.ts';
import { summarise } from '../../../services/characters/editor/summary.ts';
import { shortenString } from '../../../services/utils/text.ts';
import { useEditor, useEditorState } from './useEditor.ts';

/** A card may hold whole books, and all of it would be laid out with every letter typed. */
const LONGEST_SHOWN = 10_000;

/** What the model will read. */
export function Summary() {
  const { t } = useTranslation();
  const values = useStore(
    useEditor().state,
    useShallow(({ name, description, personality, scenario }) => ({ name, description, personality, scenario })),
  );
  const isReadHere = useEditorState((state) => state.isReadHere);
  const summary = summarise(useDeferredValue(values));
  return (
    <Section title={t('Summary')}>
      {summary ? <Text style={onPicture}>{shortenString(summary, LONGEST_SHOWN)}</Text> : null}
      {isReadHere ? <Hint>{t('Long descriptions take longer to load the first time.')}</Hint> : null}
    </Section>
  );
}
