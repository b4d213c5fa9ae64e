/*
 * Connects the 3D drawing, its text version and the timeline. React state holds the highlighted
 * cluster, while MemorySpace keeps its own light and camera, so `go` and `choose` have to update
 * both sides. If the drawing can't start or fails later, the text version becomes visible in its
 * place.
 */
import { type KeyboardEvent, useDeferredValue, useLayoutEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { fadeEdges } from '../../../../design/theme.ts';
import { isMotionReduced } from '../../../components/theme/reducedMotion.ts';
import { t } from '../../../i18n/translation.ts';
import type { MemoryGraph, MemoryNode } from '../../../services/memory/browser/memoryGraph.ts';
import { MemorySpace } from './MemorySpace.web.ts';
import { Names } from './Names.web.tsx';
import { Timeline } from './Timeline.web.tsx';

interface Props {
  graph: MemoryGraph;
  /** A tap on a node or its name, or Enter. */
  onChoose: (node: MemoryNode) => void;
}

/** The 3D graph with a slider for its time clusters. */
export function MemoryGraphView({ graph, onChoose }: Props) {
  const box = useRef<View>(null);
  // Undefined before the drawing opens, after it closes and when it couldn't start, hence the
  // optional calls.
  const space = useRef<MemorySpace>(undefined);
  const [cluster, setCluster] = useState<number>();
  const [blind, setBlind] = useState(false);
  // The highest cluster number, or 0 for a graph without nodes.
  const last = graph.nodes.reduce((newest, { group }) => Math.max(newest, group), 0);
  // The graph is drawn before the text version.
  const words = useDeferredValue<MemoryGraph | undefined>(graph, undefined);

  const go = (next: number | undefined) => {
    setCluster(next);
    space.current?.showCluster(next);
  };
  const choose = (node: number) => {
    const chosen = graph.nodes[node];
    if (!chosen) return;
    space.current?.choose(node);
    // The timeline follows the chosen node only while a cluster is highlighted; otherwise all
    // clusters stay lit.
    if (cluster !== undefined) setCluster(chosen.group);
    onChoose(chosen);
  };
  // The drawing outlives many renders and would keep calling the functions of the render that
  // opened it, with an old `cluster` and `onChoose`. It reads them through this ref instead.
  const latest = useRef({ go, choose });
  useLayoutEffect(() => {
    latest.current = { go, choose };
  });

  // A new graph closes the old drawing and opens another. If the constructor throws, there is
  // nothing to close and no cleanup is returned.
  useLayoutEffect(() => {
    const onFailure = (error: unknown) => {
      console.error('Error: ', error);
      setBlind(true);
    };
    try {
      const opened = new MemorySpace(box.current as unknown as HTMLElement, graph, {
        still: isMotionReduced(),
        onTap: (node) => (node === undefined ? latest.current.go(undefined) : latest.current.choose(node)),
        onFailure,
      });
      space.current = opened;
      return () => {
        space.current = undefined;
        opened.close();
      };
    } catch (error) {
      onFailure(error);
    }
  }, [graph]);

  // Returns whether the key was used. Arrows turn the camera only with Shift; without it they are
  // reported as unused. With nothing highlighted, paging starts at the newest cluster: if that is
  // 5, PageDown highlights 4 and PageUp highlights 5.
  const press = ({ key, shiftKey }: KeyboardEvent) => {
    const shown = cluster ?? last;
    const turn = TURNS[key];
    if (turn && shiftKey) space.current?.turn(...turn);
    else if (key === '+' || key === '=') space.current?.zoom(0.8);
    else if (key === '-') space.current?.zoom(1.25);
    else if (key === 'PageUp') go(Math.min(shown + 1, last));
    else if (key === 'PageDown') go(Math.max(shown - 1, 0));
    else if (key === 'Escape' && cluster !== undefined) go(undefined);
    else return false;
    return true;
  };

  return (
    <View role="region" aria-label={t('Memory graph')} style={StyleSheet.absoluteFill}>
      <View ref={box} style={[StyleSheet.absoluteFill, fadeEdges(28, 28)]} />
      {words ? (
        <Names
          graph={words}
          cluster={cluster ?? last}
          visible={blind}
          onFocus={(node) => space.current?.focus(node)}
          onChoose={choose}
          onKey={press}
        />
      ) : null}
      <Timeline last={last} cluster={cluster} onChange={go} />
    </View>
  );
}

/**
 * Distances for `turn`, in the same measure as a finger's movement.
 */
const TURNS: Record<string, [number, number]> = {
  ArrowLeft: [30, 0],
  ArrowRight: [-30, 0],
  ArrowUp: [0, 30],
  ArrowDown: [0, -30],
};
