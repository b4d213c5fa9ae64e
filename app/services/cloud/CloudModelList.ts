/*
 * Loads the models on offer, filters and sorts them, and keeps them in a store together with the
 * search text. `load` fills the list, while `find` and `expand` only change what is already there.
 * The store keeps the full list: `foundModels` derives the matches from it, so clearing the search
 * needs no new request.
 */
import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import {
  type CloudModel,
  HIGHEST_COMPLETION_PRICE,
  MODEL_ADDITIONAL_INFO,
  RECOMMENDED_MODEL_ID,
} from '../../models/cloudModels.ts';
import { isWebPage } from '../chat/replies/cloudRequest.ts';
import { tellError } from '../utils/alerts.ts';
import { matchesSearch } from '../utils/text.ts';

interface CloudModelListState {
  /** Stays true after an error. */
  isBusy: boolean;
  error: string | null;
  /** Most popular models first. */
  models: readonly CloudModel[];
  messageCount: number;
  search: string;
}

/** The chat models of Veyra Cloud. They are loaded whenever the list is shown. */
export class CloudModelList {
  readonly state = createStore<CloudModelListState>(() => ({
    isBusy: true,
    error: null,
    models: [],
    messageCount: 0,
    search: '',
  }));

  async load(): Promise<void> {
    try {
      const { ok, body } = await phone.http.request({ url: `${VEYRA_API_URL}/chat/models` });
      // A web page can arrive with a successful status, and parsing it as JSON would fail, so it
      // is treated like a refusal.
      if (!ok || isWebPage(body)) {
        this.state.setState({ error: 'Failed to fetch available models' });
        return;
      }
      const models = orderCloudModels(JSON.parse(body));
      // Adds up only the models that remain after filtering.
      const messageCount = models.reduce((sum, model) => sum + model.messageCount, 0);
      this.state.setState({ models, messageCount, isBusy: false });
    } catch (error) {
      tellError(error);
    }
  }

  find(text: string): void {
    this.state.setState({ search: text });
  }

  expand(id: string): void {
    const { models } = this.state.getState();
    // Copies the chosen model and keeps the others as they are. An unknown id changes no model.
    this.state.setState({ models: models.map((model) => (model.id === id ? { ...model, expanded: true } : model)) });
  }
}

/** Removes models that are too expensive. Sorts by popularity, then by price. */
export function orderCloudModels(offered: readonly CloudModel[]): CloudModel[] {
  // `filter` returns a new array, so sorting leaves `offered` untouched. Sorting is stable, so the
  // second sort keeps the price order among equal counts: A (price 2, count 5), B (1, 5) and C (3,
  // 9) become B, A, C and then C, B, A. The name comes after the additional info and therefore
  // overrides a name given there.
  return offered
    .filter(({ pricing }) => pricing.prompt >= 0 && pricing.completion < HIGHEST_COMPLETION_PRICE)
    .sort((a, b) => a.pricing.completion - b.pricing.completion)
    .sort((a, b) => b.messageCount - a.messageCount)
    .map((model) => ({ ...model, ...MODEL_ADDITIONAL_INFO[model.id], name: model.name.replace('(free)', '') }));
}

export function foundModels({ models, search }: Pick<CloudModelListState, 'models' | 'search'>): readonly CloudModel[] {
  return models.filter(({ name, description }) => matchesSearch(search, name, description));
}

/** With this entry, the cloud selects a model for each message. */
export const recommendedModel = (messageCount: number): CloudModel => ({
  id: RECOMMENDED_MODEL_ID,
  name: 'Veyra Cloud Recommended',
  description: 'Veyra Cloud picks the model that answers best, for each message anew.',
  imageUrl: '',
  pricing: { prompt: 0, completion: 0 },
  messageCount,
});
