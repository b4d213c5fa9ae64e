/*
 * Stands above the document list with two cards for adding documents and, below them, either a
 * hint for an empty library or the sort buttons. Picking a file goes straight to the library,
 * whereas adding a link just opens the dialog through the LinkImport store. The sort buttons pass
 * their key to the library and mark the current order from its state, so the sorting itself is not
 * done here.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space, textScale } from '../../../design/theme.ts';
import { Card } from '../../components/layout/Card.tsx';
import { EmptyState } from '../../components/layout/EmptyState.tsx';
import { t } from '../../i18n/translation.ts';
import type { LinkImport } from '../../services/references/library/LinkImport.ts';
import type { ReferenceLibrary, SortKey } from '../../services/references/library/ReferenceLibrary.ts';

/**
 * Pairs what is sorted by with the English heading, in the order in which the buttons appear. The
 * SortKey type makes the compiler reject an unknown key.
 */
const COLUMNS: [SortKey, string][] = [
  ['originalFilename', 'Filename'],
  ['size', 'Size'],
  ['date', 'Date'],
];

/** Buttons that add documents, and the sort order. */
export function ListHead({ library, links }: { library: ReferenceLibrary; links: LinkImport }) {
  // True for a loaded list of length 0. While documents is still null or undefined the comparison
  // yields false, so the hint does not appear before the library is known to be empty.
  const isEmpty = useStore(library.state, ({ documents }) => documents?.length === 0);
  return (
    <View style={styles.head}>
      <View style={styles.actions}>
        <View style={styles.action}>
          <Card
            adds
            half
            lead={<Icon name="ph:file-plus" size={20} color={colour.primary} />}
            title={t('Add Document')}
            onPress={() => void library.pickDoc()}
          />
        </View>
        <View style={styles.action}>
          <Card
            adds
            half
            lead={<Icon name="ph:link" size={20} color={colour.primary} />}
            title={t('Add Link')}
            onPress={() => links.state.setState({ isOpen: true })}
          />
        </View>
      </View>
      {isEmpty ? (
        <EmptyState icon="ph:books">
          {t('You have no documents yet. Upload a TXT, PDF, or ePub to get started.')}
        </EmptyState>
      ) : (
        <View style={styles.columns}>
          {COLUMNS.map(([key, name]) => (
            <SortButton key={key} library={library} sortKey={key} name={t(name)} />
          ))}
        </View>
      )}
    </View>
  );
}

/**
 * The active button is marked in three ways: by colour, by an arrow and by its pressed state for
 * screen readers. A press on the active column is also passed to handleSort, with the same key as
 * before.
 */
function SortButton({ library, sortKey, name }: { library: ReferenceLibrary; sortKey: SortKey; name: string }) {
  const isOn = useStore(library.state, (state) => state.sortKey === sortKey);
  // Read by the inactive buttons too, because hooks cannot depend on isOn. They simply draw no
  // arrow.
  const direction = useStore(library.state, (state) => state.direction);
  const shade = isOn ? colour.primary : colour.muted;
  return (
    <Press aria-pressed={isOn} onPress={() => library.handleSort(sortKey)} style={styles.column}>
      <Text as="strong" style={{ color: shade }}>
        {name}
      </Text>
      {isOn ? <Icon name={direction === 'asc' ? 'ph:arrow-up' : 'ph:arrow-down'} size={16} color={shade} /> : null}
    </Press>
  );
}

/**
 * Each card asks for 170 times the text scale. At a scale of 1 two cards need 340 plus the gap, at
 * 1.5 they need 510 plus the gap and wrap on a narrower screen; flexGrow then lets a card fill its
 * line. The columns' negative margin offsets the padding of the outer sort buttons, which lines
 * their text up with the cards.
 */
const styles = StyleSheet.create({
  head: { gap: space.l, marginBottom: space.s },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: space.s },
  // With large text one below the other.
  action: { flexGrow: 1, flexBasis: 170 * textScale },
  columns: { flexDirection: 'row', flexWrap: 'wrap', gap: space.xl, marginHorizontal: -space.xs },
  column: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    minHeight: 44,
    paddingHorizontal: space.xs,
  },
});
