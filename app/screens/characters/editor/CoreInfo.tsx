/*
 * Builds the tab for the character's name, texts, picture and tags from cards bound to the
 * editor's state. Each card reads one field through a selector and sends typed text back through a
 * callback, so the store holds the text and the inputs keep no copy here. Name and description go
 * to validating methods of the editor, while personality, scenario and tags are written with
 * core.change. Greetings and Summary connect to the same editor by themselves and need no props.
 */
import type { ComponentProps } from 'react';
import { StyleSheet } from 'react-native';
import { colour } from '../../../../design/theme.ts';
import { ModernInput } from '../../../components/controls/ModernInput.tsx';
import { ProfilePicture } from '../../../components/pictures/ProfilePicture.tsx';
import { t } from '../../../i18n/translation.ts';
import { Greetings } from './Greetings.tsx';
import { imageSource } from './imageSource.ts';
import { Summary } from './Summary.tsx';
import { useEditor, useEditorState } from './useEditor.ts';

/**
 * These three sentences are themselves the argument of t(), so a change of wording here also
 * changes what is asked of the translation.
 */
const DESCRIPTION =
  "Write a short description for your character. Compatible with SillyTavern format: {{char}} and {{user}}. E.g.: {{char}} is {{user}}'s good friend.";
const PERSONALITY =
  "Describe your character's personality. Compatible with SillyTavern format: {{char}} and {{user}}. E.g.: {{char}} is very bubbly and outgoing.";
const SCENARIO =
  'Describe your conversation scenario. Compatible with SillyTavern format: {{char}} and {{user}}. E.g.: {{char}} and {{user}} are reminiscing about the good old days.';

/** Name and texts of the character. */
export function CoreInfo() {
  // The editor comes from the provider in CreateCharacterScreen, so this tab must be rendered
  // below it.
  const editor = useEditor();
  const { core } = editor;
  // Only the picture is selected here. The texts are selected inside the cards, which keeps this
  // component independent of what is typed.
  const picture = useEditorState((state) => imageSource(state.image));
  return (
    <>
      <ProfilePicture
        picture={picture}
        invitation="Add a picture of your character"
        onSelect={() => void editor.pictures.selectCharacterImage()}
        onRemove={() => editor.pictures.clearCharacterImage()}
      />
      <TextCard
        field="name"
        problem="nameError"
        label={t('Character Name')}
        placeholder={t('Enter character name')}
        icon="ph:user"
        onChangeText={(name) => editor.validateCharacterName(name)}
      />
      <TextCard
        field="description"
        problem="descriptionError"
        label={t('Description')}
        placeholder={t(DESCRIPTION)}
        icon="ph:text-align-left"
        multiline
        progressMultiplier={0.3}
        onChangeText={(description) => editor.validateCharacterDesc(description)}
      />
      <TextCard
        field="personality"
        label={t('Personality')}
        placeholder={t(PERSONALITY)}
        icon="ph:sparkle"
        multiline
        progressMultiplier={0.3}
        onChangeText={(personality) => core.change({ personality })}
      />
      <TextCard
        field="scenario"
        label={t('Scenario')}
        placeholder={t(SCENARIO)}
        icon="ph:map-pin"
        multiline
        progressMultiplier={0.3}
        onChangeText={(scenario) => core.change({ scenario })}
      />
      <Greetings />
      <TextCard
        field="tags"
        label={t('Tags')}
        placeholder={t('Type tags here. Tags help you organise your characters. Separate with commas.')}
        infoText={t('Comma separated value of tags that helps others search for your character.')}
        icon="ph:tag"
        multiline
        inputStyle={styles.low}
        showProgressBar={false}
        onChangeText={(tags) => {
          // New tags also clear shareError, because a message about an earlier attempt to share no
          // longer describes the current input. ShareDialog does the same for its own fields.
          core.change({ tags });
          core.state.setState({ shareError: null });
        }}
      />
      <Summary />
    </>
  );
}

/**
 * Value and error are left out because TextCard reads both from the state. A caller names the
 * field instead of passing its text.
 */
interface Props extends Omit<ComponentProps<typeof ModernInput>, 'value' | 'error'> {
  field: 'name' | 'description' | 'personality' | 'scenario' | 'tags';
  /**
   * Leave this out for a field without a check. Its error is then null.
   */
  problem?: 'nameError' | 'descriptionError';
}

function TextCard({ field, problem, ...rest }: Props) {
  // The field name doubles as the state key: "scenario" reads state.scenario.
  const value = useEditorState((state) => state[field]);
  // The choice is made inside the selector, so the hook runs whether or not a problem is named,
  // and the order of hooks stays fixed.
  const error = useEditorState((state) => (problem ? state[problem] : null));
  return (
    <ModernInput {...rest} value={value} error={error} backgroundColor={colour.glass} containerStyle={styles.card} />
  );
}

/**
 * The cards have no bottom margin because the surrounding Body already separates its children with
 * a gap.
 */
const styles = StyleSheet.create({ card: { marginBottom: 0 }, low: { minHeight: 36 } });
