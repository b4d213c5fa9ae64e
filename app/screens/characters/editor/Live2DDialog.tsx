/*
 * Offers the available Live2D models as cards, or a hint when there are none. A press hands the
 * whole model to the editor, while closing the panel just resets the flag that EditorDialogs
 * checks.
 */
import { View } from 'react-native';
import { space } from '../../../../design/theme.ts';
import { Live2DModelCard } from '../../../components/avatars/Live2DModelCard.tsx';
import { Hint } from '../../../components/layout/Hint.tsx';
import { Panel } from '../../../components/overlays/Panel.tsx';
import { t } from '../../../i18n/translation.ts';
import { useEditor, useEditorState } from './useEditor.ts';

/**
 * Shown for an empty list, which also covers the time before any models have been put into the
 * state.
 */
const NONE = 'You do not have any Live2D models available. You can import them using the Live2D mini-app in Veyra.';

export function Live2DDialog() {
  const editor = useEditor();
  // The model's name is the key of its card, so names must be unique within this list.
  const models = useEditorState((state) => state.live2DModels);
  return (
    <Panel title={t('Choose a Live2D model')} onClose={() => editor.state.setState({ showLive2DDialog: false })}>
      <View style={{ gap: space.m }}>
        {models.length ? null : <Hint>{t(NONE)}</Hint>}
        {models.map((model) => (
          <Live2DModelCard key={model.name} model={model} onPress={() => editor.selectLive2DModel(model)} />
        ))}
      </View>
    </Panel>
  );
}
