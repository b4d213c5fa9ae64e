/*
 * Moves characters between the editor and picture files that contain a card. One picked file
 * replaces the values in the shared core, where they count as the user's own edits and so reach
 * the draft. Several files bypass the form and go to the batch import, which reports its progress
 * through the state. An export builds its card from the current state.
 */
import { phone } from '../../../../phone/ports/phone.ts';
import { tell } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { lastPart } from '../../utils/paths.ts';
import { shareOrSaveFile } from '../../utils/savedFiles.ts';
import { writeTavernPNG } from '../cards/exportTavernPNG.ts';
import { importTavernPNGs } from '../cards/importTavernPNGs.ts';
import { NO_CARD, readTavernPNG } from '../cards/readTavernPNG.ts';
import { withImportTags } from '../cards/withImportTags.ts';
import { createCharacterCard } from '../characterCards.ts';
import { requireAllowedCard } from '../safeguard/minors.ts';
import type { EditorCore } from './EditorCore.ts';
import { splitTags } from './splitTags.ts';

/** Imports and exports character cards in pictures. */
export class EditorCards {
  constructor(
    private readonly core: EditorCore,
    private readonly onImported: () => void,
  ) {}

  /** A single card is loaded into the editor. Several cards become new characters. */
  async importFromTavernPNG(): Promise<void> {
    const { core } = this;
    try {
      const { files } = await phone.documents.pick({ multiple: true });
      const [file] = files;
      if (!file) return;
      // The `await` keeps a rejection inside this `try`, so it is told like the others.
      if (files.length === 1) return await this.fillFrom(file.uri);
      // The batch receives the agents and documents currently chosen in the editor, as
      // comma-separated ids.
      const isDone = await importTavernPNGs(files, {
        onProgress: (batchImportProgress) => core.state.setState({ batchImportProgress }),
        agentIds: core.state.getState().agentIds.join(','),
        referenceDocIds: core.state.getState().referenceDocIds.join(','),
        characterId: core.characterId,
      });
      if (isDone) this.onImported();
    } catch (error) {
      tell('Error importing tavern card', messageOf(error));
    }
  }

  private async fillFrom(uri: string): Promise<void> {
    const { core } = this;
    const card = await readTavernPNG(uri);
    if (card === null) return tell('Error', NO_CARD);
    // Has to come before the first change, so that a card it rejects by throwing leaves the editor
    // untouched.
    requireAllowedCard(card);
    core.fillVariablesFromTavernCardString(card, 'user');
    // Read after the card was filled in, so these are the card's tags and not the previous ones.
    const { tags } = core.state.getState();
    const picture = { uri };
    core.change({
      image: picture,
      backgroundImage: picture,
      chatBackgroundImage: picture,
      tags: withImportTags(splitTags(tags)).join(','),
    });
    core.showTop('Core Info');
  }

  /** Exports the current values, also unsaved ones. */
  async exportAsTavernPNG(): Promise<void> {
    const { state } = this.core;
    const { isExporting, greetings, tags, source, unused, image, ...texts } = state.getState();
    if (isExporting) return;
    state.setState({ isExporting: true });
    try {
      const card = createCharacterCard(texts, { greetings: [...greetings], tags: splitTags(tags), source, unused });
      // A picture given as a string is a built-in name without a file, so null is passed for it.
      const path = await writeTavernPNG(card, typeof image === 'string' ? null : image?.uri);
      // Not awaited: `isExporting` is cleared without waiting for the user to finish sharing, and
      // a failure there is only logged.
      shareOrSaveFile(path, lastPart(path), true).catch(console.error);
    } catch (error) {
      tell('Error', 'Failed to export tavern card: {{error}}', { error });
    } finally {
      state.setState({ isExporting: false });
    }
  }
}
