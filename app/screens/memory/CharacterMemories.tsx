/*
 * Loads the knowledge graph of a character and shows it with the actions for its memory clusters,
 * with a table as the other view. The browser's edition number drives the loading: when it
 * changes, the graph is read again. A tap in the graph selects a cluster through the browser, and
 * ChosenCluster reads the selection from the browser's store to offer editing and deleting.
 * Without a selection it offers to add a cluster or to delete all memories of the character.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Text } from '../../../design/Text.tsx';
import { onPicture, space } from '../../../design/theme.ts';
import { Hint } from '../../components/layout/Hint.tsx';
import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import type { MemoryBrowser } from '../../services/memory/browser/MemoryBrowser.ts';
import { type CharacterGraph, readCharacterGraph } from '../../services/memory/browser/readCharacterGraph.ts';
import { getFirstName } from '../../services/utils/text.ts';
import { LTMNetworkGraph3D } from './graph/LTMNetworkGraph3D.tsx';
import { MemoryTable } from './MemoryTable.tsx';
import { type MemoryView, ViewSwitch } from './ViewSwitch.tsx';

const GRAPH = "The knowledge graph below represents the information contained in Veyra's long term memory.";
const CLUSTERS =
  "Veyra's memory are clustered by topic (just like a human!). They are colour-coded in the knowledge graph above. Tap on any cluster to view a quick summary of it's contents.";

/** A character's memories, as a graph or a table. */
export function CharacterMemories({ browser, character }: { browser: MemoryBrowser; character: Character }) {
  const [view, setView] = useState<MemoryView>('graph');
  const edition = useStore(browser.state, (state) => state.edition);
  // Carries the character and the edition it was read for, so that a render can tell whose graph
  // it holds.
  const [loaded, setLoaded] = useState<CharacterGraph & { owner: string; edition: number }>();
  useEffect(() => {
    // Belongs to this run of the effect. If the character or the edition changes during the read,
    // the cleanup clears it and the late result is dropped instead of overwriting newer data.
    let isCurrent = true;
    const owner = character.id;
    // A failed read is only logged: the graph loaded before stays for the same character, while a
    // different character has none to show.
    readCharacterGraph(owner).then((graph) => isCurrent && setLoaded({ ...graph, owner, edition }), console.error);
    return () => {
      isCurrent = false;
    };
  }, [character.id, edition]);
  // After a change the old state stays until the new one is loaded, so that the page doesn't jump.
  const shown = loaded?.owner === character.id ? loaded : undefined;
  // True when the graph is a placeholder although memories exist; the table then takes its place.
  // While loading, and with no memories at all, the graph component is shown.
  const isListed = Boolean(shown?.graph.isPlaceholder && shown.memories.length);
  // The key of the graph is the loaded edition, not the current one. When the edition goes from 4
  // to 5, the graph for 4 stays mounted during the read and is replaced once 5 arrives. A change
  // of character passes through an undefined key, so two characters with equal editions don't
  // share a mounted graph.
  return (
    <View style={styles.section}>
      <View style={styles.head}>
        <Text as="title" role="heading" aria-level={2} style={[styles.title, onPicture]}>
          {`${getFirstName(character.charCard.data.name)}${t("'s Memories")}`}
        </Text>
        <ViewSwitch view={view} onChange={setView} />
      </View>
      {isListed ? null : <Hint>{t(GRAPH)}</Hint>}
      {/* The picture stays where it is while the table shows, and rests. */}
      <View style={view === 'graph' ? styles.section : styles.hidden}>
        {shown?.missing ? (
          <Text as="note">{t("Memories that aren't in the picture yet: {{count}}", { count: shown.missing })}</Text>
        ) : null}
        {isListed ? (
          <MemoryTable browser={browser} />
        ) : (
          <View style={styles.graph}>
            <LTMNetworkGraph3D
              key={shown?.edition}
              shown={shown}
              onSelectConvoSummary={(memory) => browser.selectCluster(memory)}
            />
          </View>
        )}
        <ChosenCluster browser={browser} />
      </View>
      {view === 'table' ? <MemoryTable browser={browser} /> : null}
      <Hint>{t(CLUSTERS)}</Hint>
    </View>
  );
}

/** Buttons for the cluster that is selected in the graph. */
function ChosenCluster({ browser }: { browser: MemoryBrowser }) {
  // One isDeleting flag serves both delete buttons, whichever of the two is shown.
  const { cluster, isDeleting } = useStore(browser.state);
  if (!cluster)
    return (
      <View style={styles.buttons}>
        <Button soft icon="ph:plus" onPress={() => browser.addCluster()}>
          {t('Add Cluster')}
        </Button>
        <Button
          soft
          kind="danger"
          icon="ph:trash"
          busy={isDeleting}
          onPress={() => void browser.deleteAllMemoriesForThisCharacter()}
        >
          {t('Delete All Memories for this Character')}
        </Button>
      </View>
    );
  // A cluster with an empty summary shows its raw text instead.
  return (
    <View style={styles.buttons} aria-live="polite">
      <View style={styles.words}>
        <Text as="heading" role="heading" aria-level={3} style={onPicture}>
          {t('Cluster Summary')}
        </Text>
        <Text style={onPicture}>{cluster.summary || cluster.rawText}</Text>
      </View>
      <View style={styles.pair}>
        <Button
          soft
          share
          kind="danger"
          icon="ph:trash"
          busy={isDeleting}
          onPress={() => void browser.deleteCluster(cluster)}
        >
          {t('Delete Cluster')}
        </Button>
        <Button soft share icon="ph:pencil-simple" onPress={() => browser.editCluster(cluster)}>
          {t('Edit Cluster')}
        </Button>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  section: { gap: space.m },
  hidden: { display: 'none' },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: space.m },
  title: { flexGrow: 1, flexShrink: 1 },
  // As wide as the screen.
  graph: { marginHorizontal: -space.xl },
  buttons: { gap: space.m },
  words: { gap: 6 },
  pair: { flexDirection: 'row', flexWrap: 'wrap', gap: space.m },
});
