import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { PICKED_FILES } from '../../../config/folders.ts';
import type { SDModel } from '../../../models/SDModels.ts';
import { FIRST_MODEL, findFormModel, generateForForm } from '../../imagegen/generateForForm.ts';
import { ImageGenService } from '../../imagegen/ImageGenService.ts';
import { tell } from '../../utils/alerts.ts';
import { lastPart } from '../../utils/paths.ts';
import { looksOf } from '../safeguard/minors.ts';
import type { CharacterCreator } from './CharacterCreator.ts';

/** The picture of the character, and its background. */
export type CreatorPicture = 'imgUrl' | 'bgImgUrl';

/** Generates pictures from the texts of a new character. */
export class CreatorPictures {
  readonly state = createStore<{ model: SDModel; status: string }>(() => ({
    model: FIRST_MODEL,
    status: '',
  }));

  constructor(private readonly creator: CharacterCreator) {}

  async load(): Promise<SDModel> {
    const model = await findFormModel(this.state.getState().model);
    this.state.setState({ model });
    return model;
  }

  /** Returns true on success. */
  async generate(which: CreatorPicture): Promise<boolean> {
    const { creator } = this;
    const { data, isBusy } = creator.state.getState();
    if (isBusy) return false;
    const missing = !data.charDesc ? 'description' : which === 'bgImgUrl' && !data.charScenario ? 'scenario' : null;
    if (missing) {
      tell('Error', `Please generate character ${missing} first.`);
      return false;
    }
    const card = {
      name: data.charName,
      description: data.charDesc,
      personality: data.charPersonality,
      scenario: data.charScenario,
    };
    return creator.whileBusy(async () => {
      creator.change({ [which]: null });
      const file = await generateForForm({
        readModel: () => this.load(),
        prompt:
          which === 'imgUrl'
            ? looksOf(card)
            : `${await ImageGenService.extractSDPrompt(looksOf(card))}, ${data.charScenario}`,
        shown: {
          characters: [card],
          others: [{ description: `${data.charName}, ${data.charDescKeywords}` }],
          story: '',
        },
        onStatus: (status) => this.state.setState({ status }),
      });
      // Moved out of the cache, which is emptied before the next picture.
      const folder = `${PICKED_FILES}/${crypto.randomUUID()}`;
      const picture = `${folder}/${lastPart(file)}`;
      await phone.files.makeFolder(folder);
      await phone.files.move(file, picture);
      await creator.addPicture({ [which]: picture });
    });
  }
}
