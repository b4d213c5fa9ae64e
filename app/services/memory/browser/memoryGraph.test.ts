import { expect, it, vi } from 'vitest';
import type { Memory } from '../../database/DBMemoryService.ts';
import { buildGraph, clusterTimes, constructVisNetworkData, findMemoryOf, type TimedTriple } from './memoryGraph.ts';

const DAY = 86_400_000;
const say = (time: number, subject: string, object: string, relationship = 'knows'): TimedTriple => ({
  time,
  subject,
  relationship,
  object,
});
const memory = (knowledgeGraphJSON: string | null, minTimestamp = 0, maxTimestamp = minTimestamp) =>
  ({ knowledgeGraphJSON, minTimestamp, maxTimestamp }) as Memory;

it('parts times into clusters at long pauses, and older ones need longer pauses', () => {
  expect(clusterTimes([0, 0, 0, 120_000])).toEqual([0, 0, 0, 1]);
  // Ten days back, a pause must also exceed 1 % of those ten days.
  const pause = 60_000 + 0.01 * 10 * DAY;
  const times = (gap: number) => [-gap, 0, ...Array(9).fill(10 * DAY)];
  expect(clusterTimes(times(pause))[1]).toBe(0);
  expect(clusterTimes(times(pause + 1))[1]).toBe(1);
});

it('makes a name one node for each cluster, joined through time; repeated links bow apart', () => {
  const { nodes, links } = buildGraph([
    say(0, 'Mara', 'Luca'),
    say(0, 'Luca', 'Mara', 'met'),
    say(DAY, 'Noor', 'Yuki'),
    say(3 * DAY, 'Mara', 'Mara', 'thinks of'),
    ...Array.from({ length: 4 }, () => say(3 * DAY, 'Ewa', 'Noor')),
  ]);
  expect(nodes.filter(({ name }) => name === 'Mara').map(({ id }) => id)).toEqual(['Mara::0', 'Mara::2']);
  expect(links.filter(({ type, target }) => type === 'temporal' && target === 'Mara::2')).toEqual([
    { source: 'Mara::0', target: 'Mara::2', label: '3 days', type: 'temporal', value: 0.5 },
  ]);
  const pair = links.filter(({ source, type }) => type === 'interaction' && ['Mara::0', 'Luca::0'].includes(source));
  expect(pair.map(({ curvature, rotation }) => [curvature, rotation])).toEqual([
    [0.5, 0],
    [0.5, Math.PI / 2],
  ]);
});

it('draws what can be read, at the middle of its time, and invites to chat while there is next to nothing', () => {
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  const graph = '[{"subject":"Mara","relationship":"won","object":"the <b>\\"audition\\"</b>"}]';
  const old = Array(3).fill(memory(graph));
  const found = constructVisNetworkData([memory(graph, DAY, 3 * DAY), memory('{broken'), memory(null), ...old]);
  expect(found.links.find(({ type }) => type === 'temporal')?.label).toBe('2 days');
  expect(found.nodes.map(({ name }) => name)).toContain('the <b>"audition"</b>');
  expect(logged).toHaveBeenCalledOnce();
  logged.mockRestore();
  expect(constructVisNetworkData([memory(graph)]).nodes.map(({ id }) => id)).toEqual(['step1', 'step2', 'step3']);
});

it('finds the newest memory that speaks of exactly this name', () => {
  const edge = (subject: string, object: string) => JSON.stringify([{ subject, relationship: 'likes', object }]);
  const memories = [memory(edge('Mara', 'a fresh start')), memory(edge('art', 'Mara')), memory(edge('art', 'Luca'))];
  expect(findMemoryOf('art', memories)).toBe(memories[1]);
  expect(findMemoryOf('likes', memories)).toBeUndefined();
});
