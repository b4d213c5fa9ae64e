/*
 * Shows how the language model gets its vision and lets the user change it. A choice is a single
 * string: 'none', 'mobilevlm' or the path of a model file, and the pictures, texts and card
 * actions are all derived from it. Selecting goes through `selectVisionModel`, whose result
 * decides whether the parent is told about a missing mini-app.
 */
import { useStore } from 'zustand';
import { tileColours } from '../../../design/theme.ts';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { t } from '../../i18n/translation.ts';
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
import { ChoiceSection, ChoiceSheet } from './ChoiceSection.tsx';
import { fileTexts } from './modelTexts.ts';

/**
 * The first two keys are the fixed choices themselves, while `file` serves every path.
 */
const PICTURES = {
  none: <AppIcon icon="ph:eye-slash-fill" colour={tileColours.grey} size={44} />,
  mobilevlm: <AppIcon source="apps/mobilevlm/icon.webp" size={44} />,
  file: <AppIcon icon="ph:eye-fill" colour={tileColours.blue} size={44} />,
};

/**
 * The comparisons also narrow the string to a key of PICTURES, which a plain lookup with any path
 * wouldn't satisfy.
 */
const pictureOf = (choice: string) => (choice === 'none' || choice === 'mobilevlm' ? PICTURES[choice] : PICTURES.file);

/** Texts for a choice: `inUse` on the section's card, otherwise in the list. */
function textsOf(choice: string, inUse: boolean) {
  // The fixed choices must be handled before `fileTexts`, which would otherwise receive a word
  // that isn't a path.
  if (choice === 'none') {
    const text = inUse ? 'No vision capabilities enabled.' : 'Do not enable vision capabilities';
    return { title: t('No vision model'), lines: [t(text)] };
  }
  if (choice === 'mobilevlm') {
    const text = inUse ? 'Using MobileVLM + RAG for vision capabilities.' : 'Vision capabilities with MobileVLM + RAG';
    return { title: t('MobileVLM'), lines: [t(text)] };
  }
  // Whatever is left is a path. Its texts are the same on the card and in the list, so `inUse` has
  // no effect here.
  return fileTexts(choice);
}

interface Props {
  settings: EngineSettings;
  /** The user wants to install the mini-app for their choice. */
  onMissingApp: (screen: MiniAppName) => void;
}

export function VisionSection({ settings, onMissingApp }: Props) {
  // An unset path becomes 'none', so the code below can treat 'no vision' like any other choice
  // and mark its card.
  const current = useStore(settings.state, (state) => state.current.visionModelPath) ?? 'none';
  // Listed after the two fixed choices. The strings double as React keys, so they must be
  // distinct.
  const files = useStore(settings.state, (state) => state.visionModels);
  // The same function serves the card and the list, and true selects the wording for what is
  // active.
  const { title, lines } = textsOf(current, true);

  return (
    <ChoiceSection
      title={t('LLM Vision')}
      add={{
        title: t('Add Vision Model'),
        detail: t('Can be a local vision encoder or an RAG based'),
        // Goes straight to the picker, with no chooser or editor in between, so this section needs
        // no local state.
        onPress: () => pickVisionModel(settings),
      }}
      inUse={{ picture: pictureOf(current), title, detail: lines.join('\n') }}
      sheet={(sheet) => (
        <ChoiceSheet title={t('Select Vision Model')} snapPoints={[0.75, 0.95]} {...sheet}>
          {['none', 'mobilevlm', ...files].map((choice) => {
            // Paths are compared by `isSameFile` rather than by `===`.
            const chosen = isSameFile(choice, current);
            // Only files can be exported or deleted, as the fixed choices have no file in this
            // list. The chosen file gets no delete button, so the user has to switch to another
            // choice first.
            const isFile = files.includes(choice);
            return (
              <ChoiceCard
                key={choice}
                {...textsOf(choice, false)}
                picture={pictureOf(choice)}
                chosen={chosen}
                onPress={async () => {
                  // Closed before the `await`, so the sheet doesn't stay up while the model is
                  // being selected.
                  sheet.onClose();
                  // A truthy result means that the choice needs the mini-app, and the parent takes
                  // over from there.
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
        </ChoiceSheet>
      )}
    />
  );
}
