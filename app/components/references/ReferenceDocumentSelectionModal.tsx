import { NavigationContext } from '@react-navigation/native';
import { use, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Database } from '../../services/database/Database.ts';
import type { ReferenceDocument } from '../../services/database/DBReferenceService.ts';
import { LinkService } from '../../services/links/LinkService.ts';
import { tellError } from '../../services/utils/alerts.ts';
import { tryDecodeURIComponent } from '../../services/utils/text.ts';
import { Button } from '../controls/Button.tsx';
import { Empty } from '../layout/Empty.tsx';
import { ListRow } from '../layout/ListRow.tsx';
import { Panel } from '../overlays/Panel.tsx';
import { useTranslation } from '../text/Translation.tsx';
import { space } from '../theme/theme.ts';
import { DocumentPicture } from './DocumentPicture.tsx';

const NONE = "You don't have any Reference documents. Go to the References app to create some!";

interface Props {
  /** The picker stays open: whoever opened it closes it. */
  onSelectLorebook: (document: ReferenceDocument) => void;
  onClose: () => void;
}

/** Chooses one of the stored documents. */
export function ReferenceDocumentSelectionModal({ onSelectLorebook, onClose }: Props) {
  const { t } = useTranslation();
  const documents = useDocuments();
  // Over other apps no screen can be reached.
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
      {hasNone ? <Empty icon="ph:books">{t(NONE)}</Empty> : null}
      <View style={styles.list}>
        {documents?.map((document) => (
          <ListRow
            key={document.id}
            picture={<DocumentPicture fileName={document.originalFilename} />}
            title={tryDecodeURIComponent(document.originalFilename)}
            onPress={() => onSelectLorebook(document)}
          />
        ))}
      </View>
    </Panel>
  );
}

/** Null until they are read. */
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
