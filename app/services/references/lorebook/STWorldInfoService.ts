/*
 * Selects the lorebook entries that fit the messages of a chat. Flags and timed effects first rule
 * entries out or in, then keys are searched for the undecided ones. Inclusion groups and
 * probability thin out the candidates, and the rest is arranged into the result. The entries last
 * as long as the service, while buffer and effects are made anew for each check.
 */
import { filterByInclusionGroups } from './inclusionGroups.ts';
import { parseSTLorebookJson } from './parseSTLorebookJson.ts';
import { listKeys, WorldInfoBuffer } from './WorldInfoBuffer.ts';
import { type WorldInfoEntry, WorldInfoLogic } from './WorldInfoEntry.ts';
import { arrange, type WorldInfoScanResult } from './WorldInfoScanResult.ts';
import { WorldInfoTimedEffects } from './WorldInfoTimedEffects.ts';

type Decision = 'skip' | 'activate' | 'by keys';

/** The lorebook entries of one chat. Each message activates those whose keys it mentions. */
export class STWorldInfoService {
  static readonly parseSTLorebookJson = parseSTLorebookJson;

  /**
   * Keeps the given array itself, so `addWorldInfoEntry` also changes the caller's array.
   */
  constructor(readonly worldInfoEntries: WorldInfoEntry[]) {
    // Starts the worker for patterns before the first message.
    new WorldInfoBuffer([]).searchPatterns(worldInfoEntries).catch(console.warn);
  }

  addWorldInfoEntry(entry: WorldInfoEntry): void {
    if (this.worldInfoEntries.some(({ uid }) => uid === entry.uid)) {
      console.warn(`[WI] Entry with UID ${entry.uid} already exists, skipping`);
      return;
    }
    this.worldInfoEntries.push(entry);
  }

  /** Activated entries are not searched for keys of others. A dry run starts no sticky or cooldown effects. */
  async checkWorldInfo(messages: string[], maxContext = 2048, isDryRun = false): Promise<WorldInfoScanResult> {
    console.debug(`[WI] Context size: ${maxContext}; budget: ${Math.max(1, Math.round(maxContext / 4))}`);
    const buffer = new WorldInfoBuffer(messages);
    const effects = new WorldInfoTimedEffects(messages.length, this.worldInfoEntries);
    // Has to come before `decide`, which asks these effects, just as new effects are set only
    // after the selection is complete.
    if (!isDryRun) effects.checkTimedEffects();

    const open = this.worldInfoEntries.filter((entry) => decide(entry, effects) !== 'skip');
    // Must be finished before `isMentioned` runs, as key matching is synchronous and can not wait
    // for the worker.
    await buffer.searchPatterns(open);
    const candidates = open.filter((entry) => decide(entry, effects) === 'activate' || isMentioned(entry, buffer));
    // The roll comes after the groups, so an entry that wins its group and then fails the roll is
    // not replaced by another.
    const activated = filterByInclusionGroups(candidates, buffer).filter((entry) => passesProbability(entry, effects));
    const result = arrange(new Set(activated));

    if (!isDryRun) effects.setTimedEffects(activated);
    console.debug(`[WI] ${activated.length} of ${this.worldInfoEntries.length} entries activated`);
    return result;
  }
}

function decide(entry: WorldInfoEntry, effects: WorldInfoTimedEffects): Decision {
  const isSticky = effects.isEffectActive('sticky', entry);
  // Sticky outranks cooldown: an entry with both effects stays active.
  const isOnCooldown = effects.isEffectActive('cooldown', entry) && !isSticky;
  const decorators = listKeys(entry.decorators);
  if (entry.disable || effects.isEffectActive('delay', entry) || isOnCooldown || entry.delayUntilRecursion)
    return 'skip';
  if (decorators.includes('@@activate')) return 'activate';
  if (decorators.includes('@@dont_activate')) return 'skip';
  return entry.constant || isSticky ? 'activate' : 'by keys';
}

function isMentioned(entry: WorldInfoEntry, buffer: WorldInfoBuffer): boolean {
  const text = buffer.get(entry);
  const isFound = (key: string) => key !== '' && buffer.matchKeys(text, key.trim(), entry);
  if (!listKeys(entry.keys).some(isFound)) return false;
  // Secondary keys only narrow down a hit on a primary key.
  const secondary = listKeys(entry.keysecondary);
  if (!entry.selective || !secondary.length) return true;
  // With the secondary keys "tea" and "cake" and a text that has only "tea", AND_ANY and NOT_ALL
  // pass, while NOT_ANY and AND_ALL fail.
  switch (entry.selectiveLogic ?? WorldInfoLogic.AND_ANY) {
    case WorldInfoLogic.AND_ANY:
      return secondary.some(isFound);
    case WorldInfoLogic.NOT_ALL:
      return !secondary.every(isFound);
    case WorldInfoLogic.NOT_ANY:
      return !secondary.some(isFound);
    case WorldInfoLogic.AND_ALL:
      return secondary.every(isFound);
    default:
      return false;
  }
}

function passesProbability(entry: WorldInfoEntry, effects: WorldInfoTimedEffects): boolean {
  // A sticky entry skips the roll, or chance could end it before its time.
  if (!entry.useProbability || entry.probability === 100 || effects.isEffectActive('sticky', entry)) return true;
  return Math.random() * 100 <= entry.probability;
}
