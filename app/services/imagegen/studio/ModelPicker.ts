/*
 * Holds the list of image models for a picker, together with the search text and the chosen kinds
 * and tags. load() fills the state from the model list and the settings; the toggles change the
 * state first and then store the new filters. Applying the filters to the list is left to the
 * reader of the state. The search text is not stored, so a new picker starts with an empty one.
 */
import { createStore } from 'zustand/vanilla';
import { DIRECT_APK } from '../../../config/release.ts';
import { SD_MODELS, type SDModel } from '../../../models/SDModels.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { isConfirmed, tellError } from '../../utils/alerts.ts';
import { toggled } from '../../utils/values.ts';
import { ImageGenService } from '../ImageGenService.ts';
import { removeSavedModel } from '../removeSavedModel.ts';
import type { ModelFilters } from './modelFilters.ts';

const { SHOW_NSFW, SD_SAVED_TYPE_FILTER, SD_SAVED_TAG_FILTER } = UserSettingKey;

interface PickerState extends ModelFilters {
  /** Null until they are loaded. */
  models: readonly SDModel[] | null;
}

/** The image models to choose from, with search and filters. The filters are stored. */
export class ModelPicker {
  readonly state = createStore<PickerState>(() => ({ models: null, search: '', kinds: [], tags: [] }));

  async load(): Promise<void> {
    try {
      const [all, settings] = await Promise.all([
        ImageGenService.getAllSDModels(),
        UserSettingsService.getMultipleSettings([SHOW_NSFW, SD_SAVED_TYPE_FILTER, SD_SAVED_TAG_FILTER]),
      ]);
      const isForAdults = DIRECT_APK && settings[SHOW_NSFW];
      // A model without a platform counts as one for Android. An 'nsfw' tag hides a model unless
      // both conditions above hold.
      const models = all.filter(
        ({ tags, platform = 'android' }) => (isForAdults || !tags.includes('nsfw')) && platform === 'android',
      );
      this.state.setState({ models, kinds: settings[SD_SAVED_TYPE_FILTER], tags: settings[SD_SAVED_TAG_FILTER] });
    } catch (error) {
      tellError(error);
    }
  }

  search(search: string): void {
    this.state.setState({ search });
  }

  toggleKind(kind: string): void {
    const kinds = toggled(this.state.getState().kinds, kind);
    this.state.setState({ kinds });
    // Not awaited: the state has already changed, and a failed write is only logged.
    UserSettingsService.saveSetting(SD_SAVED_TYPE_FILTER, kinds).catch(console.error);
  }

  toggleTag(tag: string): void {
    const tags = toggled(this.state.getState().tags, tag);
    this.state.setState({ tags });
    UserSettingsService.saveSetting(SD_SAVED_TAG_FILTER, tags).catch(console.error);
  }

  /**
   * Deletes one of the user's own models after a question. Returns the model to select next; undefined if it was not
   * deleted.
   */
  async delete({ id }: SDModel): Promise<SDModel | undefined> {
    const question = 'Are you sure you want to delete this model?';
    if (!(await isConfirmed('Delete Model', question, { text: 'Delete', style: 'destructive' }))) return undefined;
    try {
      const [next] = await removeSavedModel(id);
      // load() reports its own errors, so a failed reload still returns the next model.
      await this.load();
      // The first of the user's remaining models, not the neighbour in the list: from one, two,
      // three, deleting three gives one. If none remains, it is the first built-in model.
      return next ?? SD_MODELS[0];
    } catch (error) {
      tellError(error);
      return undefined;
    }
  }
}
