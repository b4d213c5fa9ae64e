/*
 * Joins the document list with its head, the injection settings, the link dialog, the document
 * viewer and the chat button. A ReferenceLibrary and a LinkImport are created with the screen and
 * passed down, and the parts communicate through their stores. The screen turns the library's
 * selection into props for the rows and decides from the same state which overlays are present.
 */
import { useCallback, useEffect, useState } from 'react';
import { FlatList, StyleSheet } from 'react-native';
import { useStore } from 'zustand';
import { edge, fadeEdges, space } from '../../../design/theme.ts';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { goBackOrHome } from '../../components/navigation/goBackOrHome.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { BusyPopup } from '../../components/overlays/BusyPopup.tsx';
import { t } from '../../i18n/translation.ts';
import { REFERENCES_APP } from '../../models/apps/VEYRA_APPS.ts';
import { LinkImport } from '../../services/references/library/LinkImport.ts';
import { ReferenceLibrary } from '../../services/references/library/ReferenceLibrary.ts';
import type { ReferenceListItem } from '../../services/references/library/ReferenceListItem.ts';
import { tellError } from '../../services/utils/alerts.ts';
import { DocumentRow } from './DocumentRow.tsx';
import { InjectionSettings } from './InjectionSettings.tsx';
import { LinkDialog } from './LinkDialog.tsx';
import { ListHead } from './ListHead.tsx';
import { SelectionButton } from './SelectionButton.tsx';
import { ViewDocumentModal } from './ViewDocumentModal.tsx';

/** The documents that characters can use. */
export default function ReferencesAppScreen({ navigation }: ScreenProps<'ReferencesAppScreen'>) {
  const [library] = useState(() => new ReferenceLibrary());
  // Built on the library from the line above, so both belong to the same screen instance and have
  // to be created in this order.
  const [links] = useState(() => new LinkImport(library));
  // Subscribes to the whole state, so this component redraws on any change in the library. The
  // memoised rows keep that cheap.
  const { documents, expandedId, selectedIds, viewed, status } = useStore(library.state);
  const isSelecting = selectedIds.length > 0;
  // Whatever open returns becomes the effect's cleanup and runs when the screen is removed.
  useEffect(() => library.open(), [library]);

  // The dependencies also tell the list when to redraw: the documents do not change with a
  // selection, so a new draw function is what makes it update its rows. With 4 selected, row 4
  // gets true and row 9 gets false; with nothing selected both get null.
  const draw = useCallback(
    ({ item }: { item: ReferenceListItem }) => (
      <DocumentRow
        library={library}
        document={item}
        isOpen={item.id === expandedId}
        isSelected={isSelecting ? selectedIds.includes(item.id) : null}
      />
    ),
    [library, expandedId, selectedIds, isSelecting],
  );
  // Navigation waits for the library to supply the chat's parameters. If that fails, the screen
  // stays and the rejection reaches tellError where the button is wired up.
  const startChat = async () => navigation.navigate('ChatScreen', await library.startChat());
  // The settings wait until documents is set, but an empty array counts as set, so they also
  // appear in an empty library.
  return (
    <Screen picture={REFERENCES_APP.thumbnail} focus="80%" cover={0.75}>
      <Header
        title={t('References')}
        text={t('Upload, process, and chat with your documents')}
        onBack={goBackOrHome(navigation)}
      />
      <FlatList
        data={documents}
        keyExtractor={({ id }) => String(id)}
        renderItem={draw}
        style={styles.list}
        contentContainerStyle={[styles.content, isSelecting && styles.aboveButton]}
        ListHeaderComponent={<ListHead library={library} links={links} />}
        ListFooterComponent={documents ? <InjectionSettings /> : null}
      />
      {isSelecting ? <SelectionButton library={library} onChat={() => void startChat().catch(tellError)} /> : null}
      <LinkDialog links={links} />
      {viewed ? <ViewDocumentModal doc={viewed} onClose={() => void library.onCloseViewDocument()} /> : null}
      {status ? <BusyPopup onBack={library.stopWaiting}>{status}</BusyPopup> : null}
    </Screen>
  );
}

/**
 * While something is selected, the later style wins and raises the bottom padding from 40 to 120,
 * so the end of the list can be scrolled clear of the floating button.
 */
const styles = StyleSheet.create({
  list: fadeEdges(),
  content: { paddingTop: space.l, paddingHorizontal: edge.screen, paddingBottom: 40 },
  aboveButton: { paddingBottom: 120 },
});
