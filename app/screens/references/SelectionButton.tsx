/*
 * Floats one button over the foot of the document list: it starts a chat if the selected documents
 * are processed, and otherwise processes them. Both conditions come from the library's store, so
 * the button changes by itself once processing is done.
 */
import { StyleSheet } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { shade, space } from '../../../design/theme.ts';
import { Gradient } from '../../components/pictures/Gradient.tsx';
import { t } from '../../i18n/translation.ts';
import {
  isSelectedDocumentsProcessed,
  type ReferenceLibrary,
} from '../../services/references/library/ReferenceLibrary.ts';

/** Starts a chat about the selected documents, or processes them first. */
export function SelectionButton({ library, onChat }: { library: ReferenceLibrary; onChat: () => void }) {
  const isReady = useStore(library.state, isSelectedDocumentsProcessed);
  // Reduced to a boolean, so progress messages during processing do not redraw the button.
  const isBusy = useStore(library.state, ({ processing }) => processing !== null);
  // With box-none the gradient lets touches through to the rows beneath, while the button still
  // receives its own.
  return (
    <Gradient colors={[shade(0), shade(0.85)]} pointerEvents="box-none" style={styles.foot}>
      {isReady ? (
        <Button icon="ph:chat-circle-dots" onPress={onChat}>
          {t('Start Chat')}
        </Button>
      ) : (
        <Button icon="ph:sparkle" busy={isBusy} onPress={() => void library.processSelected()}>
          {t('Process Document(s)')}
        </Button>
      )}
    </Gradient>
  );
}

const styles = StyleSheet.create({
  foot: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    paddingTop: 36,
    paddingBottom: space.xl,
    paddingHorizontal: space.xl,
  },
});
