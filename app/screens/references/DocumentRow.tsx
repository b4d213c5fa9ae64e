/*
 * Draws one document of the library as a row that acts as a check box and, when open, reveals its
 * actions. Whether it is open or selected is decided by the list and passed in, while processing
 * progress is read from the library's store. Presses go back to the library, whose new state
 * returns as changed props. Because the row is memoised, a change elsewhere in the list leaves it
 * alone as long as its own props stay the same.
 */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, roomForText, space, textRow } from '../../../design/theme.ts';
import { DocumentPicture } from '../../components/references/DocumentPicture.tsx';
import { useAnnouncedSteps } from '../../components/text/useAnnouncedSteps.ts';
import { t } from '../../i18n/translation.ts';
import type { ReferenceLibrary } from '../../services/references/library/ReferenceLibrary.ts';
import { qualityOf, type ReferenceListItem } from '../../services/references/library/ReferenceListItem.ts';
import { humaniseDate } from '../../services/utils/dates.ts';
import { formatBytes } from '../../services/utils/numbers.ts';
import { tryDecodeURIComponent } from '../../services/utils/text.ts';
import { QUALITIES } from './qualities.ts';
import { showWhole } from './showWhole.web.ts';

/**
 * Compared one by one by memo. Selecting the first document turns isSelected from null to a
 * boolean in all rows, so they all redraw; after that, a further selection affects the rows whose
 * values differ.
 */
interface Props {
  library: ReferenceLibrary;
  document: ReferenceListItem;
  isOpen: boolean;
  /** Null while nothing is selected: then pictures are shown instead of check boxes. */
  isSelected: boolean | null;
}

/** A press selects the document and shows its actions. */
export const DocumentRow = memo(({ library, document, isOpen, isSelected }: Props) => {
  // File names may be percent-encoded: "My%20Notes.pdf" is shown as "My Notes.pdf". The picture
  // still receives the stored name.
  const name = tryDecodeURIComponent(document.originalFilename);
  // Null unless this very document is being processed. Other rows keep selecting null while the
  // status text advances, so they do not redraw with each step.
  const status = useStore(library.state, ({ processing }) =>
    processing?.id === document.id ? processing.status : null,
  );
  // Called with null as well, since a hook may not be skipped on some renders.
  useAnnouncedSteps(status);
  return (
    <View style={[styles.row, isOpen && styles.open]}>
      <Press
        role="checkbox"
        aria-checked={Boolean(isSelected)}
        aria-label={name}
        onPress={() => library.selectReference(document)}
        style={styles.main}
      >
        <View style={styles.picture}>
          {isSelected === null ? (
            <DocumentPicture fileName={document.originalFilename} />
          ) : (
            <Icon
              name={isSelected ? 'ph:check-square-fill' : 'ph:square'}
              size={28}
              color={isSelected ? colour.good : colour.text}
            />
          )}
        </View>
        <View style={styles.words}>
          <Text as="label" numberOfLines={2}>
            {name}
          </Text>
          <Text as="note">{status ?? `${formatBytes(document.size)} · ${humaniseDate(document.date)}`}</Text>
        </View>
      </Press>
      {isOpen ? <Actions library={library} document={document} /> : null}
    </View>
  );
});

/**
 * Mounted when the row opens, which is when the ref passes the new view to showWhole. The quality
 * label and the gear both open the document's view, so the text is a second, larger target for the
 * same action.
 */
function Actions({ library, document }: Pick<Props, 'library' | 'document'>) {
  // The quality is worked out from the document and used as a key for its label and colour. The
  // label is English until t translates it.
  const { label, shade } = QUALITIES[qualityOf(document)];
  return (
    <View ref={showWhole} style={styles.actions}>
      <Press onPress={() => library.view(document)} style={styles.quality}>
        <Text as="note">
          {t('Understanding quality:')}{' '}
          <Text as="note" style={{ color: shade }}>
            {t(label)}
          </Text>
        </Text>
      </Press>
      <IconButton icon="ph:gear-six" label={t('Process Document')} size={20} onPress={() => library.view(document)} />
      <IconButton icon="ph:trash" label={t('Delete')} size={20} onPress={() => void library.deleteDoc(document.id)} />
    </View>
  );
}

/**
 * Used twice with opposite effect: the row reaches outwards by this much and its content is padded
 * inwards by the same, so the picture stays in line with the page while the highlight of an open
 * row extends beyond it.
 */
const SIDE = space.m;

/**
 * The left padding of the actions adds up the side padding, the picture's width of 42 and the gap,
 * which puts them right under the name. If the picture's width changes, that 42 has to follow.
 */
const styles = StyleSheet.create({
  row: { marginHorizontal: -SIDE, borderRadius: radius.l },
  open: { backgroundColor: colour.glass },
  main: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    minHeight: 61,
    paddingVertical: space.s,
    paddingHorizontal: SIDE,
  },
  picture: { width: 42, height: 42, alignItems: 'center', justifyContent: 'center' },
  // Keeps names in right-to-left scripts next to the picture.
  words: { flex: 1, alignItems: 'flex-start', gap: 1 },
  actions: {
    ...textRow,
    paddingLeft: SIDE + 42 + space.m,
    paddingRight: space.xs,
    // Over the button that floats at the foot.
    scrollMarginBottom: 110,
  },
  quality: { ...roomForText(), justifyContent: 'center', minHeight: 44 },
});
