import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Card } from '../../components/layout/Card.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { BottomSheet } from '../../components/overlays/BottomSheet.tsx';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { space, tileColours } from '../../components/theme/theme.ts';
import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import type { EngineSettings } from '../../services/engines/EngineSettings.ts';
import {
  deleteLocalModelByPath,
  exportLocalModel,
  pickVisionModel,
  selectVisionModel,
} from '../../services/engines/modelActions.ts';
import { isSameFile } from '../../services/engines/modelFiles.ts';
import { CardAction, ChoiceCard } from './ChoiceCard.tsx';
import { fileTexts } from './modelTexts.ts';
import { SwitchButton } from './SwitchButton.tsx';

const STOPS = [0.75, 0.95] as const;

const PICTURES = {
  none: <AppIcon icon="ph:eye-slash-fill" colour={tileColours.grey} size={44} />,
  mobilevlm: <AppIcon source="apps/mobilevlm/icon.webp" size={44} />,
  file: <AppIcon icon="ph:eye-fill" colour={tileColours.blue} size={44} />,
};

const pictureOf = (choice: string) => (choice === 'none' || choice === 'mobilevlm' ? PICTURES[choice] : PICTURES.file);

/** In the words of the card of what is in use, and of the list. */
function textsOf(choice: string, inUse: boolean, t: (text: string) => string) {
  if (choice === 'none') {
    const text = inUse ? 'No vision capabilities enabled.' : 'Do not enable vision capabilities';
    return { title: t('No vision model'), lines: [t(text)] };
  }
  if (choice === 'mobilevlm') {
    const text = inUse ? 'Using MobileVLM + RAG for vision capabilities.' : 'Vision capabilities with MobileVLM + RAG';
    return { title: t('MobileVLM'), lines: [t(text)] };
  }
  return fileTexts(choice);
}

interface Props {
  settings: EngineSettings;
  /** The user wants to add a mini-app that the choice needs. */
  onMissingApp: (screen: MiniAppName) => void;
}

export function VisionSection({ settings, onMissingApp }: Props) {
  const { t } = useTranslation();
  const current = useStore(settings.state, (state) => state.current.visionModelPath) ?? 'none';
  const files = useStore(settings.state, (state) => state.visionModels);
  const [sheet, setSheet] = useState(false);
  const close = () => setSheet(false);
  const { title, lines } = textsOf(current, true, t);

  return (
    <Section title={t('LLM Vision')}>
      <Card
        adds
        lead="ph:plus"
        title={t('Add Vision Model')}
        detail={t('Can be a local vision encoder or an RAG based')}
        onPress={() => pickVisionModel(settings)}
      />
      <Card
        chosen
        lead={pictureOf(current)}
        title={title}
        detail={lines.join('\n')}
        end={<SwitchButton what={t('LLM Vision')} onPress={() => setSheet(true)} />}
        onPress={() => setSheet(true)}
      />
      <BottomSheet title={t('Select Vision Model')} snapPoints={STOPS} visible={sheet} onClose={close}>
        <View style={styles.list}>
          {['none', 'mobilevlm', ...files].map((choice) => {
            const texts = textsOf(choice, false, t);
            const chosen = isSameFile(choice, current);
            const isFile = files.includes(choice);
            return (
              <ChoiceCard
                key={choice}
                picture={pictureOf(choice)}
                title={texts.title}
                lines={texts.lines}
                chosen={chosen}
                onPress={async () => {
                  close();
                  if (await selectVisionModel(settings, choice)) onMissingApp('MobileVLMAppScreen');
                }}
              >
                {isFile ? (
                  <CardAction icon="ph:export" onPress={() => exportLocalModel(settings, choice)}>
                    {t('Export')}
                  </CardAction>
                ) : null}
                {isFile && !chosen ? (
                  <CardAction icon="ph:trash" danger onPress={() => deleteLocalModelByPath(settings, choice)}>
                    {t('Delete')}
                  </CardAction>
                ) : null}
              </ChoiceCard>
            );
          })}
        </View>
      </BottomSheet>
    </Section>
  );
}

const styles = StyleSheet.create({ list: { gap: space.m } });
