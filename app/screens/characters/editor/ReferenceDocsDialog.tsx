import { View } from 'react-native';
import { DelayedRender } from '../../../components/layout/DelayedRender.tsx';
import { Panel } from '../../../components/overlays/Panel.tsx';
import { useTranslation } from '../../../components/text/Translation.tsx';
import { space } from '../../../components/theme/theme.ts';
import { DocumentRow } from './DocumentRow.tsx';
import { useEditor, useEditorState } from './useEditor.ts';

export function ReferenceDocsDialog() {
  const { t } = useTranslation();
  const { core } = useEditor();
  const documents = useEditorState((state) => state.availableReferenceDocs);
  const attached = useEditorState((state) => state.referenceDocIds);
  return (
    <Panel title={t('Available Documents')} onClose={() => core.state.setState({ showReferenceDocsDialog: false })}>
      <DelayedRender>
        <View style={{ gap: space.s }}>
          {documents.map((document) => (
            <DocumentRow key={document.id} document={document} isAttached={attached.includes(document.id)} />
          ))}
        </View>
      </DelayedRender>
    </Panel>
  );
}
