/*
 * Thins out candidates that share a group. Scoring runs first for all groups, then each group with
 * several entries left gets a winner, and the losers are deleted from one shared set. An entry in
 * two groups therefore stays only if it loses in neither, and entries without a group aren't
 * touched. The buffer's patterns must have been searched before, because getScore reads their
 * results.
 */
import type { WorldInfoBuffer } from './WorldInfoBuffer.ts';
import type { WorldInfoEntry } from './WorldInfoEntry.ts';

const DEFAULT_WEIGHT = 100;

/** Keeps one entry of each group, chosen by order or by chance. */
export function filterByInclusionGroups(candidates: WorldInfoEntry[], buffer: WorldInfoBuffer): WorldInfoEntry[] {
  const left = new Set(candidates);
  const groups = listGroups(candidates).map((group) => filterGroupsByScoring(group, buffer, left));
  for (const group of groups) {
    // Without a winner, as when a weight isn't a number, the rest of the group stays.
    const winner = group.length > 1 && chooseWinner(group);
    if (winner) for (const entry of group) if (entry !== winner) left.delete(entry);
  }
  return [...left];
}

/** Numbered groups first. */
function listGroups(candidates: WorldInfoEntry[]): WorldInfoEntry[][] {
  // Without a prototype, a group named "constructor" can't meet an inherited member.
  const groups: Record<string, WorldInfoEntry[]> = Object.create(null);
  for (const entry of candidates) {
    for (const name of readGroups(entry.group)) {
      groups[name] ??= [];
      groups[name].push(entry);
    }
  }
  return Object.values(groups);
}

function readGroups(group: unknown): Set<string> {
  return new Set(typeof group === 'string' ? group.split(/,\s*/).filter(Boolean) : []);
}

/** Removes entries with group scoring that match fewer keys than the best one. */
function filterGroupsByScoring(
  group: WorldInfoEntry[],
  buffer: WorldInfoBuffer,
  left: Set<WorldInfoEntry>,
): WorldInfoEntry[] {
  if (!group.some(({ useGroupScoring }) => useGroupScoring)) return group;
  const scores = group.map((entry) => buffer.getScore(entry));
  const best = Math.max(...scores);
  return group.filter((entry, index) => {
    // Entries without group scoring can raise the best score but never lose by it.
    const stays = !entry.useGroupScoring || scores[index] === best;
    if (!stays) left.delete(entry);
    return stays;
  });
}

function chooseWinner(group: WorldInfoEntry[]): WorldInfoEntry | undefined {
  const [first, ...others] = group.filter(({ groupOverride }) => groupOverride);
  if (first) return others.reduce((best, entry) => (entry.order > best.order ? entry : best), first);
  const weights = group.map(({ groupWeight }) => Number(groupWeight ?? DEFAULT_WEIGHT));
  // Weights 1 and 3 with a random 0.5 draw 2: the running sums are 1 and 4, so the second entry
  // wins.
  const drawn = Math.random() * weights.reduce((sum, weight) => sum + weight, 0);
  let sum = 0;
  return group.find((_, index) => {
    sum += weights[index] ?? 0;
    return sum >= drawn;
  });
}
