/*
 * Gathers the editor's overlays in one place and shows them according to flags in the shared
 * state. Other components open a dialog by setting its flag, and closing it sets the flag back to
 * false. The popups for uploading and importing follow the progress of work that runs elsewhere.
 */
import { SDModelSelectionBottomSheet } from '../../../components/images/SDModelSelectionBottomSheet.tsx';
import { BusyPopup } from '../../../components/overlays/BusyPopup.tsx';
import { VoiceDialog } from '../../../components/voice/VoiceDialog.tsx';
import { t } from '../../../i18n/translation.ts';
import { AgentsDialog } from './AgentsDialog.tsx';
import { AnimatedBackgroundTypeDialog } from './AnimatedBackgroundTypeDialog.tsx';
import { ExpressionsDialog } from './ExpressionsDialog.tsx';
import { Live2DDialog } from './Live2DDialog.tsx';
import { ReferenceDocsDialog } from './ReferenceDocsDialog.tsx';
import { ShareDialog } from './ShareDialog.tsx';
import { useEditor, useEditorState } from './useEditor.ts';

/** All dialogs of the editor. */
export function EditorDialogs() {
  // Some hooks below sit inside the JSX, but as conditions or props that are evaluated on each
  // render. Moving one into a branch of a condition would break the order of hooks.
  const editor = useEditor();
  // Counts towards the fixed total of 4 in the popup: step 2 reads "2/4...".
  const uploadStep = useEditorState((state) => state.uploadStep);
  // Null means that no import is running. The test is against null, so even an empty message would
  // keep the popup open.
  const importing = useEditorState((state) => state.batchImportProgress);
  // The model sheet stays mounted and is given a visible prop, while the dialogs are mounted only
  // as long as their flag is set and so start afresh at each opening.
  return (
    <>
      {useEditorState((state) => state.showVoiceDialog) ? (
        <VoiceDialog
          onSelectVoice={(voice) => editor.selectVoice(voice)}
          onClose={() => editor.state.setState({ showVoiceDialog: false })}
        />
      ) : null}
      <SDModelSelectionBottomSheet
        visible={useEditorState((state) => state.showImageModelSheet)}
        selectedModelId={useEditorState((state) => state.sdModelId)}
        onSelectModel={(model) => editor.selectImageModel(model)}
        onSelectNone={() => editor.selectImageModel(null)}
        onClose={() => editor.state.setState({ showImageModelSheet: false })}
      />
      {useEditorState((state) => state.showAnimatedBackgroundTypeDialog) ? <AnimatedBackgroundTypeDialog /> : null}
      {useEditorState((state) => state.showLive2DDialog) ? <Live2DDialog /> : null}
      {useEditorState((state) => state.showReferenceDocsDialog) ? <ReferenceDocsDialog /> : null}
      {useEditorState((state) => state.showAgentsDialog) ? <AgentsDialog /> : null}
      {useEditorState((state) => state.showExpressionsDialog) ? <ExpressionsDialog /> : null}
      {useEditorState((state) => state.showShareDialog) ? <ShareDialog /> : null}
      {useEditorState((state) => state.showUploadProgress) ? (
        <BusyPopup
          way="Cancel"
          onBack={() => editor.hub.cancel()}
        >{`${t('Uploading character assets ')}${uploadStep}/4...`}</BusyPopup>
      ) : null}
      {importing === null ? null : <BusyPopup>{importing}</BusyPopup>}
    </>
  );
}
