import { useStore } from 'zustand';
import { WrittenField } from '../../../components/controls/WrittenField.tsx';
import { Section } from '../../../components/layout/Section.tsx';
import { useTranslation } from '../../../components/text/Translation.tsx';
import type { CharacterCreator } from '../../../services/characters/creator/CharacterCreator.ts';
import { CREATOR_STEPS, type CreatorStep } from '../../../services/characters/creator/creatorSteps.ts';
import { STEP_TEXTS } from './stepTexts.ts';

interface Props {
  creator: CharacterCreator;
  step: CreatorStep;
  /** Opens the sheet in which the model is asked. */
  onGenerate: () => void;
}

/** A text that the model writes and the user may change. */
export function StepField({ creator, step, onGenerate }: Props) {
  const { t } = useTranslation();
  const { text } = CREATOR_STEPS[step];
  const value = useStore(creator.state, ({ data }) => data[text]);
  const { title, placeholder, note, button } = STEP_TEXTS[step];
  return (
    <Section title={t(title)}>
      <WrittenField
        aria-label={t(title)}
        placeholder={t(placeholder)}
        hint={t(note)}
        value={value}
        onChangeText={(typed) => creator.change({ [text]: typed })}
        writeLabel={t(button)}
        onWrite={onGenerate}
      />
    </Section>
  );
}
