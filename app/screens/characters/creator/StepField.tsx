/*
 * Binds one step of the creator to an editable text field. CREATOR_STEPS says which data field the
 * step fills and STEP_TEXTS supplies the wording, so the same component serves each step. Typing
 * goes straight into the creator, while the write button only asks the parent to open the sheet.
 */
import { useStore } from 'zustand';
import { GeneratedTextField } from '../../../components/controls/GeneratedTextField.tsx';
import { Section } from '../../../components/layout/Section.tsx';
import { t } from '../../../i18n/translation.ts';
import type { CharacterCreator } from '../../../services/characters/creator/CharacterCreator.ts';
import { CREATOR_STEPS, type CreatorStep } from '../../../services/characters/creator/creatorSteps.ts';
import { STEP_TEXTS } from './stepTexts.ts';

interface Props {
  creator: CharacterCreator;
  step: CreatorStep;
  /** Opens the sheet to generate the text. */
  onGenerate: () => void;
}

/** A text that can be generated and edited. */
export function StepField({ creator, step, onGenerate }: Props) {
  // This is the name of a data field and not the text itself. It is used both to read the value
  // and as the computed key of the change.
  const { text } = CREATOR_STEPS[step];
  const value = useStore(creator.state, ({ data }) => data[text]);
  const { title, placeholder, note, button } = STEP_TEXTS[step];
  return (
    <Section title={t(title)}>
      <GeneratedTextField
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
