/*
 * Lets the user choose an image model and, once one is chosen, tune how pictures are requested.
 * The button merely sets a flag: EditorDialogs shows the sheet and passes the choice to the
 * editor, and the new sdModelId then comes back through the state. The prompt settings are written
 * straight to the character with core.change.
 */
import { Button } from '../../../../design/Button.tsx';
import { ModernInput } from '../../../components/controls/ModernInput.tsx';
import { SwitchRow } from '../../../components/controls/SwitchRow.tsx';
import { Card } from '../../../components/layout/Card.tsx';
import { Help } from '../../../components/layout/Help.tsx';
import { Hint } from '../../../components/layout/Hint.tsx';
import { t } from '../../../i18n/translation.ts';
import { useEditor, useEditorState } from './useEditor.ts';

/** Image model and prompt settings for the pictures that the character sends. */
export function ImageGeneration() {
  const { state } = useEditor();
  // The state holds just the id, so the model is looked up in the loaded list. If no model is
  // chosen, or the id is not in the list, the result is undefined: the button then says "No image
  // generation" and the settings below are hidden.
  const model = useEditorState(({ imageModels, sdModelId }) => imageModels.find(({ id }) => id === sdModelId));
  return (
    <>
      <Card lead="ph:image" title={t('Image Generation')} detail={t('Select a model for image generation')} />
      <Button kind="quiet" icon="ph:swap" onPress={() => state.setState({ showImageModelSheet: true })}>
        {model?.name ?? t('No image generation')}
      </Button>
      {model ? <Wishes /> : null}
    </>
  );
}

/**
 * Mounted only while a model is found. Its values live in the editor's state, so hiding these
 * fields does not clear them.
 */
function Wishes() {
  // The callbacks below name their parameter after the state key, which lets the shorthand object
  // passed to core.change carry the right key. Renaming such a parameter would write to another
  // field.
  const { core } = useEditor();
  const isDescribed = useEditorState((state) => state.alwaysIncludeCharDescInImgPrompt);
  return (
    <>
      <Hint>{t('This character may randomly send you images during your conversation')}</Hint>
      <SwitchRow
        label={t('Always include character description')}
        value={isDescribed}
        onValueChange={(alwaysIncludeCharDescInImgPrompt) => core.change({ alwaysIncludeCharDescInImgPrompt })}
      />
      <Help>
        {t(
          "Whether to always include the character's physical description in the prompt when generating images. Turning this on will make it so all images generated will include the character in them in some fashion. Leaving this off will generate images based on the character's recent replies, which could contain anything.",
        )}
      </Help>
      <ModernInput
        multiline
        label={t('Fallback phrase')}
        value={useEditorState((state) => state.imgGenFallbackPhrase)}
        onChangeText={(imgGenFallbackPhrase) => core.change({ imgGenFallbackPhrase })}
        infoText={t('Your character will always send an image if your input contains this phrase.')}
      />
      <ModernInput
        multiline
        label={t('Prompt Prefix')}
        value={useEditorState((state) => state.imgPromptPrefix)}
        onChangeText={(imgPromptPrefix) => core.change({ imgPromptPrefix })}
        infoText={t('This prompt prefix will be added to the start of every image request by this character.')}
      />
    </>
  );
}
