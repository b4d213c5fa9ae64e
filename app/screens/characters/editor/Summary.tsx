import { useDeferredValue } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { Text } from '../../../../design/Text.tsx';
import { onPicture } from '../../../../design/theme.ts';
import { Hint } from '../../../components/layout/Hint.tsx';
import { Section } from '../../../components/layout/Section.tsx';
import { t } from '../../../i18n/translation.ts';
import { summarise } from '../../../services/characters/editor/summary.ts';
import { shortenString } from '../../../services/utils/text.ts';
import { useEditor, useEditorState } from './useEditor.ts';

/** Limit, because a very long text would be rendered again after each typed letter. */
const MAX_LENGTH = 10_000;

/** The description in the prompt for the model. */
export function Summary() {
  const values = useStore(
    useEditor().state,
    useShallow(({ name, description, personality, scenario }) => ({ name, description, personality, scenario })),
  );
  const usesLocalModel = useEditorState((state) => state.usesLocalModel);
  const summary = summarise(useDeferredValue(values));
  return (
    <Section title={t('Summary')}>
      {summary ? <Text style={onPicture}>{shortenString(summary, MAX_LENGTH)}</Text> : null}
      {usesLocalModel ? <Hint>{t('Long descriptions take longer to load the first time.')}</Hint> : null}
    </Section>
  );
}
