import { phone } from '../../../../phone/ports/phone.ts';
import { messageOf } from '../../utils/errors.ts';
import { offerTavernPNG, writeTavernPNG } from '../cards/exportTavernPNG.ts';
import { importTavernPNGs } from '../cards/importTavernPNGs.ts';
import { NO_CARD, readTavernPNG } from '../cards/readTavernPNG.ts';
import { withImportTags } from '../cards/withImportTags.ts';
import { createCharacterCard } from '../characterCards.ts';
import { requireDecentCard } from '../safeguard/minors.ts';
import type { EditorCore } from './EditorCore.ts';
import { splitTags } from './splitTags.ts';

/** Character cards in pictures, into the editor and out of it. */
export class EditorCards {
  constructor(
    private readonly core: EditorCore,
    private readonly onImported: () => void,
  ) {}

  /** One card fills the editor; of several each becomes a character at once. */
  async importFromTavernPNG(): Promise<void> {
    const { core } = this;
    try {
      const { files } = await phone.documents.pick({ multiple: true });
      const [file] = files;
      if (!file) return;
      if (files.length === 1) return await this.fillFrom(file.uri);
      const isDone = await importTavernPNGs(files, {
        translate: core.translate,
        onProgress: (batchImportProgress) => core.state.setState({ batchImportProgress }),
        agentIds: core.state.getState().agentIds.join(','),
        referenceDocIds: core.state.getState().referenceDocIds.join(','),
        characterId: core.characterId,
      });
      if (isDone) this.onImported();
    } catch (error) {
      core.tell('Error importing tavern card', messageOf(error));
    }
  }

  private async fillFrom(uri: string): Promise<void> {
    const { core } = this;
    const card = await readTavernPNG(uri);
    if (card === null) return core.tell('Error', NO_CARD);
    requireDecentCard(card);
    core.fillVariablesFromTavernCardString(card, 'user');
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

  /** With all that was typed, saved or not. */
  async exportAsTavernPNG(): Promise<void> {
    const { state, translate } = this.core;
    const { isExporting, greetings, tags, source, unused, image, ...texts } = state.getState();
    if (isExporting) return;
    state.setState({ isExporting: true });
    try {
      const card = createCharacterCard(texts, { greetings: [...greetings], tags: splitTags(tags), source, unused });
      const path = await writeTavernPNG(card, typeof image === 'string' ? null : image?.uri);
      offerTavernPNG(path, translate).catch(console.error);
    } catch (error) {
      this.core.tell('Error', 'Failed to export tavern card: ', messageOf(error));
    } finally {
      state.setState({ isExporting: false });
    }
  }
}
