import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../components/controls/IconButton.tsx';
import { Card } from '../../components/layout/Card.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { BottomSheet } from '../../components/overlays/BottomSheet.tsx';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { colour, space, tileColours } from '../../components/theme/theme.ts';
import { PROMPT_FORMATS } from '../../models/promptFormats.ts';
import type { EngineSettings } from '../../services/engines/EngineSettings.ts';
import { selectPrompt } from '../../services/engines/prompts.ts';
import { areObjectsEqual } from '../../services/utils/values.ts';
import { ChoiceCard } from './ChoiceCard.tsx';
import { PromptEditor } from './PromptEditor.tsx';
import { SwitchButton } from './SwitchButton.tsx';

const BOOK = <AppIcon icon="ph:book-open-text-fill" colour={tileColours.violet} size={44} />;

export function PromptsSection({ settings }: { settings: EngineSettings }) {
  const { t } = useTranslation();
  const current = useStore(settings.state, (state) => state.current.promptSettings);
  const own = useStore(settings.state, (state) => state.prompts);
  const [sheet, setSheet] = useState(false);
  const [editing, setEditing] = useState<number | null>(null);
  const close = () => setSheet(false);

  return (
    <Section title={t('My Prompts')}>
      <Card
        adds
        lead="ph:plus"
        title={t('Add Custom Prompt')}
        detail={t('Add/edit your own prompts')}
        onPress={() => setEditing(-1)}
      />
      <Card
        chosen
        lead={BOOK}
        title={current.name || t('Custom Prompt')}
        detail={current.description || t('My custom prompt')}
        end={<SwitchButton what={t('My Prompts')} onPress={() => setSheet(true)} />}
        onPress={() => setSheet(true)}
      />
      <BottomSheet title={t('Select Prompt')} snapPoints={[0.75, 0.95]} visible={sheet} onClose={close}>
        <View style={styles.list}>
          {[...own, ...PROMPT_FORMATS].map((format, index) => (
            <ChoiceCard
              key={index}
              picture={BOOK}
              title={format.name || `${t('Custom Prompt')} #${index + 1}`}
              lines={[format.description || t('Your custom prompt')]}
              chosen={areObjectsEqual(format, current)}
              onPress={() => {
                selectPrompt(settings, format);
                close();
              }}
              end={
                index < own.length ? (
                  <IconButton
                    icon="ph:pencil-simple"
                    label={`${t('Edit')}: ${format.name || t('Custom Prompt')}`}
                    size={20}
                    color={colour.secondaryText}
                    onPress={() => setEditing(index)}
                  />
                ) : null
              }
            />
          ))}
        </View>
      </BottomSheet>
      <PromptEditor settings={settings} index={editing} onClose={() => setEditing(null)} />
    </Section>
  );
}

const styles = StyleSheet.create({ list: { gap: space.m } });
