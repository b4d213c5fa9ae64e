import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { summariseContent } from '../../services/memory/summariseContent.ts';
import { BusyPopup } from '../overlays/BusyPopup.tsx';

interface Props {
  text: string;
  /** Gets the summary, which should replace the text. */
  onSummary: (summary: string) => void;
}

/** Summarises the text of a field. */
export function SummariseButton({ text, onSummary }: Props) {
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
