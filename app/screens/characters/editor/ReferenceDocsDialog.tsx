/*
 * Lists the available reference documents and lets the user attach or detach each one. It combines
 * two parts of the state, the documents themselves and the ids attached to the character. A press
 * toggles an id in the editor, and the list is then drawn again from the result.
 */
import { View } from 'react-native';
import { space } from '../../../../design/theme.ts';
import { DelayedRender } from '../../../components/layout/DelayedRender.tsx';
import { Panel } from '../../../components/overlays/Panel.tsx';
import { t } from '../../../i18n/translation.ts';
import { AttachRow } from './AttachRow.tsx';
import { useEditor, useEditorState } from './useEditor.ts';

export function ReferenceDocsDialog() {
  const editor = useEditor();
  const documents = useEditorState((state) => state.availableReferenceDocs);
  // Holds ids only. An attached id that has no entry among the available documents gets no row
  // here.
  const attached = useEditorState((state) => state.referenceDocIds);
  return (
    <Panel title={t('Available Documents')} onClose={() => editor.state.setState({ showReferenceDocsDialog: false })}>
      <DelayedRender>
        <View style={{ gap: space.s }}>
          {documents.map(({ id, originalFilename }) => {
            // Derived on each render instead of being stored: with ids 3 and 5 attached, document
            // 5 is marked and document 4 is not. Rows are keyed by id, so two documents may share
            // a file name.
            const isAttached = attached.includes(id);
            return (
              <AttachRow
                key={id}
                icon="ph:file-text"
                name={originalFilename}
                isAttached={isAttached}
                onPress={() => editor.toggleAttachedReferenceDoc(id)}
              />
            );
          })}
        </View>
      </DelayedRender>
    </Panel>
  );
}
