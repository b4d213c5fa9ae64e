import { useDeferredValue } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { Section } from '../../../components/layout/Section.tsx';
import { Text } from '../../../components/text/Text.tsx';
import { useTranslation } from '../../../components/text/Translation.tsx';
import { colour, onPicture } from '../../../components/theme/theme.ts';
import { summarise } from '../../../services/characters/editor/summary.ts';
import { shortenString } from '../../../services/utils/text.ts';
import { useEditor } from './useEditor.ts';

/** A card may hold whole books, and all of it would be laid out with every letter typed. */
const LONGEST_SHOWN = 10_000;
/** In seconds. */
const SLOW = 60;
const VERY_SLOW = 120;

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
      <Text as="note" style={onPicture}>
        {t('Estimated loading time for this character is')}{' '}
        <Text as="strong" style={{ color: loadingTimeColour(loadingTimeEstimate) }}>
          {`${loadingTimeEstimate} ${t('seconds')}`}
        </Text>{' '}
        {t('based on the amount of information you entered for their personality and background.')}
      </Text>
    </Section>
  );
}

function loadingTimeColour(seconds: number): string {
  if (seconds > VERY_SLOW) return colour.error;
  return seconds > SLOW ? colour.slow : colour.good;
}
