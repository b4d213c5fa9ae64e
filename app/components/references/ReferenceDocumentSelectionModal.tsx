import { NavigationContext } from '@react-navigation/native';
import { use, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { Database } from '../../services/database/Database.ts';
import type { ReferenceDocument } from '../../services/database/DBReferenceService.ts';
import { LinkService } from '../../services/links/LinkService.ts';
import { tellError } from '../../services/utils/alerts.ts';
import { tryDecodeURIComponent } from '../../services/utils/text.ts';
import { EmptyState } from '../layout/EmptyState.tsx';
import { ListRow } from '../layout/ListRow.tsx';
import { Panel } from '../overlays/Panel.tsx';
import { DocumentPicture } from './DocumentPicture.tsx';

const NONE = "You don't have any Reference documents. Go to the References app to create some!";

interface Props {
  /** The caller must close the dialog. */
  onSelectLorebook: (document: ReferenceDocument) => void;
  onClose: () => void;
}

/** Selects a stored document. */
export function ReferenceDocumentSelectionModal({ onSelectLorebook, onClose }: Props) {
  const documents = useDocuments();
  // Missing in the assistant, which runs over other apps.
  const navigation = use(NavigationContext);
  const hasNone = documents?.length === 0;
  const openReferences = () => {
    onClose();
    LinkService.openLink('veyra://app/ReferencesAppScreen', navigation).catch(tellError);
  };
  const buttons = (
    <>
      <Button kind="quiet" share onPress={onClose}>
        {t('Cancel')}
      </Button>
      {hasNone && navigation ? (
        <Button share onPress={openReferences}>
          {t('Go to App')}
        </Button>
      ) : null}
    </>
  );
  return (
    <Panel title={t('Attach Reference')} onClose={onClose} actions={buttons}>
      {hasNone ? <EmptyState icon="ph:books">{t(NONE)}</EmptyState> : null}
      <View style={styles.list}>
        {documents?.map((document) => (
          <ListRow
            key={document.id}
            picture={<DocumentPicture fileName={document.originalFilename} />}
            title={tryDecodeURIComponent(document.originalFilename)}
            lines={2}
            onPress={() => onSelectLorebook(document)}
          />
        ))}
      </View>
    </Panel>
  );
}

/** Null until they are loaded. */
function useDocuments(): ReferenceDocument[] | null {
  const [documents, setDocuments] = useState<ReferenceDocument[] | null>(null);
  useEffect(() => {
    const read = async () => setDocuments(await (await Database.getInstance()).REFERENCES.getAllReferenceDocs());
    read().catch((error) => {
      console.error(error);
      setDocuments([]);
    });
  }, []);
  return documents;
}

const styles = StyleSheet.create({ list: { gap: space.l } });
