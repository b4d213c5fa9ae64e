import { Button } from '../../../components/controls/Button.tsx';
import { Card } from '../../../components/layout/Card.tsx';
import { useTranslation } from '../../../components/text/Translation.tsx';
import { DocumentRow } from './DocumentRow.tsx';
import { useEditor, useEditorState } from './useEditor.ts';

/** Cards from elsewhere, and what the character can draw on. */
export function Advanced() {
  const { t } = useTranslation();
  const { cards } = useEditor();
  const hasDocuments = useEditorState((state) => state.availableReferenceDocs.length > 0);
  return (
    <>
      <Card
        lead="ph:download-simple"
        title={t('Import from Tavern PNG')}
        detail={t('Load character data and image instantly')}
        opens
        onPress={() => void cards.importFromTavernPNG()}
      />
      {hasDocuments ? <References /> : null}
    </>
  );
}

function References() {
  const { t } = useTranslation();
  const { core } = useEditor();
  const documents = useEditorState((state) => state.availableReferenceDocs);
  const attached = useEditorState((state) => state.referenceDocIds);
  return (
    <>
      <Card
        lead="ph:file-text"
        title={t('Reference Documents')}
        detail={t('Attach reference documents to your character')}
      />
      <Button kind="quiet" onPress={() => core.state.setState({ showReferenceDocsDialog: true })}>
        {attached.length ? `${attached.length} ${t('attached document(s)')}` : t('Select References')}
      </Button>
      {documents
        .filter(({ id }) => attached.includes(id))
        .map((document) => (
          <DocumentRow key={document.id} document={document} isAttached />
        ))}
    </>
  );
}
