import { useDeferredValue } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { Section } from '../../../components/layout/Section.tsx';
import { LoadingTime } from '../../../components/text/LoadingTime.tsx';
import { Text } from '../../../components/text/Text.tsx';
import { useTranslation } from '../../../components/text/Translation.tsx';
import { onPicture } from '../../../components/theme/theme.ts';
import { summarise } from '../../../services/characters/editor/summary.ts';
import { shortenString } from '../../../services/utils/text.ts';
import { useEditor } from './useEditor.ts';

/** A card may hold whole books, and all of it would be laid out with every letter typed. */
const LONGEST_SHOWN = 10_000;

/** What the model will read, and how long it takes. */
export function Summary() {
  const { t } = useTranslation();
  const values = useStore(
    useEditor().state,
    useShallow(({ name, description, personality, scenario, greetings }) => ({
      name,
      description,
      personality,
      scenario,
      greetings,
    })),
  );
  const { characterSummary, loadingTimeEstimate } = summarise(useDeferredValue(values));
  return (
    <Section title={t('Summary')}>
      {characterSummary ? <Text style={onPicture}>{shortenString(characterSummary, LONGEST_SHOWN)}</Text> : null}
      <LoadingTime seconds={loadingTimeEstimate}>{t('Estimated loading time for this character is')}</LoadingTime>
    </Section>
  );
}
