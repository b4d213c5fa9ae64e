/*
 * Lists the nodes of one cluster as buttons, with the interactions that start at a node as text
 * after its name. The state `current` holds the index of the one button in the tab order. Keys
 * move the browser's focus, not the state. The focus event then updates the state and reports the
 * node to the parent.
 */
import { type CSSProperties, type KeyboardEvent, memo, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { colour, space, type } from '../../../../design/theme.ts';
import { t } from '../../../i18n/translation.ts';
import type { MemoryGraph } from '../../../services/memory/browser/memoryGraph.ts';

interface Props {
  graph: MemoryGraph;
  cluster: number;
  /** Shown instead of the graph when WebGL isn't available. */
  visible: boolean;
  /**
   * Gets the index in `graph.nodes`, or undefined when a name loses the focus.
   */
  onFocus: (node: number | undefined) => void;
  onChoose: (node: number) => void;
  /** Gets keys that the list doesn't handle. Returns true if it has handled the key. */
  onKey: (event: KeyboardEvent) => boolean;
}

/** Visible only to screen readers. */
const unseen: CSSProperties = {
  position: 'absolute',
  width: 1,
  height: 1,
  margin: -1,
  overflow: 'hidden',
  clipPath: 'inset(50%)',
  whiteSpace: 'nowrap',
};

const seen: CSSProperties = {
  position: 'relative',
  height: '75%',
  margin: 0,
  padding: `${space.m}px ${space.xxl}px`,
  overflow: 'auto',
  boxSizing: 'border-box',
  fontFamily: type.note.fontFamily,
  fontSize: type.note.fontSize,
  lineHeight: `${type.label.lineHeight}px`,
  color: colour.secondaryText,
};

const name: CSSProperties = {
  padding: `${space.xs}px 0`,
  border: 0,
  background: 'none',
  font: 'inherit',
  fontWeight: 700,
  color: colour.primary,
  cursor: 'pointer',
};

/** A time cluster as text. It is one tab stop, and the arrow keys move between the names. */
export const Names = memo(function Names({ graph, cluster, visible, onFocus, onChoose, onKey }: Props) {
  const list = useRef<HTMLUListElement>(null);
  const [current, setCurrent] = useState(0);
  const names = useMemo(() => {
    // Texts by the id of the source, so a link from A to B is listed under A and not under B.
    const said = new Map<string, string[]>();
    const nameOf = new Map(graph.nodes.map(({ id, name }) => [id, name]));
    for (const { source, target, label, type } of graph.links)
      if (type === 'interaction') said.set(source, [...(said.get(source) ?? []), `${label} ${nameOf.get(target)}`]);
    // The index is taken before the filter, so it counts in the whole graph. With the groups 0, 1,
    // 1 and cluster 1, the names get the nodes 1 and 2.
    return graph.nodes
      .map(({ id, name, group }, node) => ({ node, text: name, group, said: said.get(id)?.join('; ') }))
      .filter(({ group }) => group === cluster);
  }, [graph, cluster]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another cluster starts at its first name.
  useLayoutEffect(() => {
    // With `current` still at 5, a cluster of 3 names would have no button with tab index 0.
    setCurrent(0);
    // Moves the focus only if it is already in the list. Otherwise a change of cluster would take
    // it from the control in use.
    if (list.current?.contains(document.activeElement)) list.current.querySelector('button')?.focus();
  }, [cluster]);

  const press = (event: KeyboardEvent) => {
    const last = names.length - 1;
    const goals: Record<string, number> = {
      ArrowDown: current + 1,
      ArrowRight: current + 1,
      ArrowUp: current - 1,
      ArrowLeft: current - 1,
      Home: 0,
      End: last,
    };
    // With Shift, arrow keys have no goal here and go on to `onKey`.
    const goal = event.shiftKey ? undefined : goals[event.key];
    // ArrowUp on the first name gives -1, which becomes 0. In an empty list `last` is -1, no
    // button is found and nothing happens.
    if (goal !== undefined) list.current?.querySelectorAll('button')[Math.min(Math.max(goal, 0), last)]?.focus();
    // `onKey` is asked only if the list has no goal for the key.
    if (goal !== undefined || onKey(event)) event.preventDefault();
  };

  return (
    <ul ref={list} aria-label={`${t('Cluster #')}${cluster}`} style={visible ? seen : unseen} onKeyDown={press}>
      {names.map(({ node, text, said }, i) => (
        <li key={i}>
          <button
            type="button"
            style={name}
            tabIndex={i === current ? 0 : -1}
            onFocus={() => {
              // Runs for clicks and Tab too, so the arrow keys continue from the name that was
              // focused last.
              setCurrent(i);
              onFocus(node);
            }}
            onBlur={() => onFocus(undefined)}
            onClick={() => onChoose(node)}
          >
            {text}
          </button>
          {said ? ` ${said}` : null}
        </li>
      ))}
    </ul>
  );
});
