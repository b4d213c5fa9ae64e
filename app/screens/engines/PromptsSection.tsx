/*
 * Shows the prompt format in use and lets the user choose, add or edit one. The sheet lists the
 * user's own formats before the built-in ones, and only the former can be edited. Choosing goes
 * through `selectPrompt`, while `editing` opens the PromptEditor below.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import { tileColours } from '../../../design/theme.ts';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { t } from '../../i18n/translation.ts';
import { PROMPT_FORMATS } from '../../models/promptFormats.ts';
import type { EngineSettings } from '../../services/engines/EngineSettings.ts';
import { selectPrompt } from '../../services/engines/prompts.ts';
import { areObjectsEqual } from '../../services/utils/values.ts';
import { ChoiceCard } from './ChoiceCard.tsx';
import { ChoiceSection, ChoiceSheet } from './ChoiceSection.tsx';
import { EditButton } from './EditButton.tsx';
import { PromptEditor } from './PromptEditor.tsx';

/**
 * Created once at module level, as the picture is the same for every format.
 */
const BOOK = <AppIcon icon="ph:book-open-text-fill" colour={tileColours.violet} size={44} />;

export function PromptsSection({ settings }: { settings: EngineSettings }) {
  // Holds the format itself rather than an index. The sheet therefore marks a card by comparing
  // the two objects with `areObjectsEqual`.
  const current = useStore(settings.state, (state) => state.current.promptSettings);
  // Must stay first in the sheet's list, because a position there is used directly as an index
  // into `prompts`. With three own formats, positions 0 to 2 get an edit button and the presets
  // from position 3 on get none.
  const own = useStore(settings.state, (state) => state.prompts);
  // An index into `prompts`, -1 for a new format, or null while the editor is closed.
  const [editing, setEditing] = useState<number | null>(null);

  return (
    <ChoiceSection
      title={t('My Prompts')}
      add={{
        title: t('Add Custom Prompt'),
        detail: t('Add/edit your own prompts'),
        onPress: () => setEditing(-1),
      }}
      inUse={{
        picture: BOOK,
        title: current.name || t('Custom Prompt'),
        detail: t(current.description || 'My custom prompt'),
      }}
      sheet={(sheet) => (
        <ChoiceSheet title={t('Select Prompt')} snapPoints={[0.75, 0.95]} {...sheet}>
          {[...own, ...PROMPT_FORMATS].map((format, index) => (
            <ChoiceCard
              key={index}
              picture={BOOK}
              title={format.name || `${t('Custom Prompt')} #${index + 1}`}
              lines={[t(format.description || 'Your custom prompt')]}
              chosen={areObjectsEqual(format, current)}
              onPress={() => {
                // Works alike for own and built-in formats, since the object is passed and not its
                // position.
                selectPrompt(settings, format);
                sheet.onClose();
              }}
              end={
                index < own.length ? (
                  <EditButton what={format.name || t('Custom Prompt')} onPress={() => setEditing(index)} />
                ) : null
              }
            />
          ))}
        </ChoiceSheet>
      )}
    >
      <PromptEditor settings={settings} index={editing} onClose={() => setEditing(null)} />
    </ChoiceSection>
  );
}
