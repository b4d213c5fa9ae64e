/*
 * Shows a searchable list of language pairs in a panel, each row marked by whether its model is
 * downloaded. The full list is built from the downloads in the store and then narrowed by the
 * query on each render. A press closes the panel and passes the pair to the caller; no download
 * starts here, even for a row with the download icon.
 */
import { useMemo, useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, fadeEdges, roomForText, space, textRow } from '../../../design/theme.ts';
import { SearchField } from '../../components/controls/SearchField.tsx';
import { Panel } from '../../components/overlays/Panel.tsx';
import { t } from '../../i18n/translation.ts';
import { listPairs, type PairChoice, searchPairs } from '../../services/voice/translation/findPairs.ts';
import type { PairModels } from '../../services/voice/translation/PairModels.ts';

interface Props {
  models: PairModels;
  onSelect: (pair: string) => void;
  onClose: () => void;
}

/** Selects a language pair, and closes. */
export function SelectLanguageModal({ models, onSelect, onClose }: Props) {
  const [query, setQuery] = useState('');
  const downloadedPairs = useStore(models.state, (state) => state.downloadedPairs);
  // Built again only when the downloaded list changes, so typing in the search field reruns just
  // the search. A list that is not known yet is passed on as an empty one.
  const pairs = useMemo(() => listPairs(downloadedPairs ?? []), [downloadedPairs]);
  const select = (pair: string) => {
    // The close request goes out before the choice, so the panel does not wait for the work that
    // onSelect starts.
    onClose();
    onSelect(pair);
  };
  const draw = ({ item }: { item: PairChoice }) => <PairRow choice={item} onPress={() => select(item.pair)} />;
  // Because keyboardShouldPersistTaps is "handled", a tap on a row selects it at once while the
  // search keyboard is open. Otherwise the first tap would only close the keyboard.
  return (
    <Panel
      title={t('Select Language Pair')}
      scrolls={false}
      onClose={onClose}
      top={<SearchField value={query} onChangeText={setQuery} placeholder={t('Search Language')} />}
    >
      <FlatList
        data={searchPairs(pairs, query)}
        renderItem={draw}
        keyExtractor={({ pair }) => pair}
        initialNumToRender={20}
        keyboardShouldPersistTaps="handled"
        style={styles.list}
        contentContainerStyle={styles.content}
      />
    </Panel>
  );
}

/**
 * The label joins both names with an arrow, as in "English → German", so the row is announced as
 * one choice. The names are printed as they stand in the choice, without a call of t().
 */
function PairRow({ choice, onPress }: { choice: PairChoice; onPress: () => void }) {
  const { isDownloaded, fromLangName, toLangName } = choice;
  return (
    <Press onPress={onPress} aria-label={`${fromLangName} → ${toLangName}`} style={styles.row}>
      <View role="img" aria-label={t(isDownloaded ? 'Downloaded' : 'Download')}>
        <Icon
          name={isDownloaded ? 'ph:check-circle-fill' : 'ph:cloud-arrow-down-fill'}
          size={20}
          color={isDownloaded ? colour.good : colour.primary}
        />
      </View>
      <Text style={styles.name}>{fromLangName}</Text>
      <Icon name="ph:arrow-right" size={16} color={colour.muted} />
      <Text style={styles.name}>{toLangName}</Text>
    </Press>
  );
}

/**
 * The FlatList does the scrolling, as the panel is told not to. Its flex of 1 bounds the height,
 * which the list needs in order to render only the rows near the visible part.
 */
const styles = StyleSheet.create({
  list: { flex: 1, ...fadeEdges(12, 16) },
  content: { paddingTop: space.s, paddingHorizontal: space.l, paddingBottom: space.xl },
  row: { ...textRow, columnGap: space.m, minHeight: 48, paddingVertical: space.s },
  name: roomForText(),
});
