import { StyleSheet, View } from 'react-native';
import { Spinner } from '../../../components/pictures/Spinner.tsx';
import type { Memory } from '../../../services/database/DBMemoryService.ts';
import { findMemoryOf } from '../../../services/memory/browser/memoryGraph.ts';
import type { CharacterGraph } from '../../../services/memory/browser/readCharacterGraph.ts';
import { MemoryGraphView } from './MemoryGraphView.web.tsx';

interface Props {
  /** Undefined until it is loaded. */
  shown: CharacterGraph | undefined;
  /** Called after a tap on a name, with its memory. */
  onSelectConvoSummary: (memory: Memory | undefined) => void;
}

/** A character's newest memories as a 3D graph, as wide as the window. */
export function LTMNetworkGraph3D({ shown, onSelectConvoSummary }: Props) {
  return (
    <View style={styles.view}>
      {shown ? (
        <MemoryGraphView
          graph={shown.graph}
          onChoose={({ name }) => onSelectConvoSummary(findMemoryOf(name, shown.memories))}
        />
      ) : (
        <Spinner />
      )}
    </View>
  );
}

const styles = StyleSheet.create({ view: { width: '100%', aspectRatio: 1 / 1.2, justifyContent: 'center' } });
