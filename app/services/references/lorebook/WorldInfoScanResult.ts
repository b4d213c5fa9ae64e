/*
 * Sorts the contents of activated entries into the places where they go. arrange takes the entries
 * from the highest order to the lowest and puts each in front of those already placed, so contents
 * that share a place end up ascending. Entries of equal order come out reversed for the same
 * reason. Contents at a depth are collected by placeAtDepth, per pair of depth and role.
 */
import { WorldInfoAnchorPosition, type WorldInfoEntry, WorldInfoPosition, WorldInfoRole } from './WorldInfoEntry.ts';

const DEFAULT_DEPTH = 4;

/** The activated entries by position. Higher orders come last, nearest to the chat. */
export interface WorldInfoScanResult {
  worldInfoBefore: string;
  worldInfoAfter: string;
  EMEntries: { position: WorldInfoAnchorPosition; content: string }[];
  WIDepthEntries: { depth: number; entries: string[]; role: WorldInfoRole }[];
  allActivatedEntries: Set<WorldInfoEntry>;
}

export function arrange(allActivatedEntries: Set<WorldInfoEntry>): WorldInfoScanResult {
  const before: string[] = [];
  const after: string[] = [];
  const EMEntries: WorldInfoScanResult['EMEntries'] = [];
  const WIDepthEntries: WorldInfoScanResult['WIDepthEntries'] = [];

  for (const { position, content, depth, role } of byOrder(allActivatedEntries)) {
    // An entry without content is placed nowhere but still counts as activated.
    if (!content) continue;
    // ANTop, ANBottom and a missing position match no case: such entries appear only in
    // allActivatedEntries.
    switch (position) {
      case WorldInfoPosition.before:
        before.unshift(content);
        break;
      case WorldInfoPosition.after:
        after.unshift(content);
        break;
      case WorldInfoPosition.EMTop:
        EMEntries.unshift({ position: WorldInfoAnchorPosition.before, content });
        break;
      case WorldInfoPosition.EMBottom:
        EMEntries.unshift({ position: WorldInfoAnchorPosition.after, content });
        break;
      case WorldInfoPosition.atDepth:
        placeAtDepth(WIDepthEntries, content, depth ?? DEFAULT_DEPTH, role ?? WorldInfoRole.SYSTEM);
        break;
    }
  }
  return {
    worldInfoBefore: before.join('\n'),
    worldInfoAfter: after.join('\n'),
    EMEntries,
    WIDepthEntries,
    allActivatedEntries,
  };
}

const byOrder = (entries: Set<WorldInfoEntry>) => [...entries].sort((a, b) => b.order - a.order);

function placeAtDepth(
  places: WorldInfoScanResult['WIDepthEntries'],
  content: string,
  depth: number,
  role: WorldInfoRole,
): void {
  // Contents of orders 5 and 2 with the same depth and role share one place, 2 before 5.
  const place = places.find((one) => one.depth === depth && one.role === role);
  if (place) place.entries.unshift(content);
  else places.push({ depth, entries: [content], role });
}
