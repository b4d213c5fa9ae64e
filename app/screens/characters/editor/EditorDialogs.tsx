import { BusyPopup } from '../../../components/overlays/BusyPopup.tsx';
import { useTranslation } from '../../../components/text/Translation.tsx';
import { AnimatedBackgroundTypeDialog } from './AnimatedBackgroundTypeDialog.tsx';
import { ExpressionsDialog } from './ExpressionsDialog.tsx';
import { Live2DDialog } from './Live2DDialog.tsx';
import { ReferenceDocsDialog } from './ReferenceDocsDialog.tsx';
import { ShareDialog } from './ShareDialog.tsx';
import { useEditorState } from './useEditor.ts';

/** What opens over the editor. */
export function EditorDialogs() {
  const { t } = useTranslation();
  const uploadStep = useEditorState((state) => state.uploadStep);
  const importing = useEditorState((state) => state.batchImportProgress);
  return (
    <>
      {useEditorState((state) => state.showAnimatedBackgroundTypeDialog) ? <AnimatedBackgroundTypeDialog /> : null}
      {useEditorState((state) => state.showLive2DDialog) ? <Live2DDialog /> : null}
      {useEditorState((state) => state.showReferenceDocsDialog) ? <ReferenceDocsDialog /> : null}
      {useEditorState((state) => state.showExpressionsDialog) ? <ExpressionsDialog /> : null}
      {useEditorState((state) => state.showShareDialog) ? <ShareDialog /> : null}
      {useEditorState((state) => state.showUploadProgress) ? (
        <BusyPopup>{`${t('Uploading character assets ')}${uploadStep}/4...`}</BusyPopup>
      ) : null}
      {importing === null ? null : <BusyPopup>{importing}</BusyPopup>}
    </>
  );
}
