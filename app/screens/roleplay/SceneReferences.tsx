/*
 * Lists the reference documents attached to a scene and lets the user add or remove them. The list
 * comes straight from the editor's store, and both changes go back through the editor, so the rows
 * follow the store. Only the open state of the selection dialog is kept here.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, space } from '../../../design/theme.ts';
import { ListRow } from '../../components/layout/ListRow.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { DocumentPicture } from '../../components/references/DocumentPicture.tsx';
import { ReferenceDocumentSelectionModal } from '../../components/references/ReferenceDocumentSelectionModal.tsx';
import { t } from '../../i18n/translation.ts';
import type { SceneEditor } from '../../services/roleplay/SceneEditor.ts';
import { tryDecodeURIComponent } from '../../services/utils/text.ts';
import { SmallRound } from './SmallRound.tsx';

/** Documents for the scene, usually lorebooks. */
export function SceneReferences({ editor }: { editor: SceneEditor }) {
  const hasReferences = useStore(editor.state, (state) => state.hasReferences);
  const documents = useStore(editor.state, (state) => state.lorebooks);
  const [isChoosing, setChoosing] = useState(false);
  // The hooks above must stay before this return, because React needs the same hooks in the same
  // order at each render, also when hasReferences changes.
  if (!hasReferences) return null;
  const add = <SmallRound icon="ph:plus" label={t('Attach Reference')} onPress={() => setChoosing(true)} />;
  return (
    <Section title={t('Attached References')} end={add} gap={space.m}>
      {documents.length ? null : (
        <Text as="note" style={onPicture}>
          {t('You have no References documents attached yet.')}
        </Text>
      )}
      {documents.map(({ id, originalFilename }, at) => {
        // The decoded name is for reading only, in the title and the label of the remove button.
        // DocumentPicture gets the file name as stored. Removal passes the row's position, so the
        // rows must keep the order of lorebooks, without a filter or sort in between.
        const name = tryDecodeURIComponent(originalFilename);
        return (
          <ListRow key={id} picture={<DocumentPicture fileName={originalFilename} />} title={name} lines={2}>
            <IconButton
              icon="ph:x"
              label={`${t('Remove')} ${name}`}
              size={20}
              color={colour.muted}
              onPress={() => editor.removeLorebook(at)}
            />
          </ListRow>
        );
      })}
      {isChoosing ? (
        <ReferenceDocumentSelectionModal
          onSelectLorebook={(document) => {
            // Selecting a document also closes the dialog, so each further document needs another
            // press on the plus button.
            editor.selectLorebook(document);
            setChoosing(false);
          }}
          onClose={() => setChoosing(false)}
        />
      ) : null}
    </Section>
  );
}
