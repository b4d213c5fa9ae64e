import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { summariseContent } from '../../services/memory/summariseContent.ts';
import { BusyPopup } from '../overlays/BusyPopup.tsx';
import { useTranslation } from '../text/Translation.tsx';
import { colour } from '../theme/theme.ts';
import { IconButton } from './IconButton.tsx';

interface Props {
  text: string;
  /** Takes the text's place. */
  onSummary: (summary: string) => void;
}

/** Beside a field: makes its text shorter. */
export function SummariseButton({ text, onSummary }: Props) {
  const { t } = useTranslation();
  const [isBusy, setBusy] = useState(false);
  const summarise = async () => {
    const summary = await summariseContent(text, setBusy);
    if (summary) onSummary(summary);
  };
  return (
    <>
      <IconButton
        icon="ph:arrows-in-line-vertical"
        label={t('Summarise')}
        color={colour.primary}
        onPress={() => void summarise()}
        style={styles.button}
      />
      {isBusy ? <BusyPopup>{t('Summarising content...')}</BusyPopup> : null}
    </>
  );
}

const styles = StyleSheet.create({ button: { backgroundColor: colour.tint } });
