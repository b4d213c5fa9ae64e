import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import {
  type CloudModel,
  HIGHEST_COMPLETION_PRICE,
  MODEL_ADDITIONAL_INFO,
  RECOMMENDED_MODEL_ID,
} from '../../models/cloudModels.ts';
import { tellError } from '../utils/alerts.ts';
import { isFound } from '../utils/text.ts';

interface CloudModelListState {
  /** Stays on when the list can't be had. */
  isBusy: boolean;
  error: string | null;
  /** The most popular first. */
  models: readonly CloudModel[];
  messageCount: number;
  search: string;
}

/** The vendor's chat models, read anew each time the list is shown. */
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
      if (!ok) {
        this.state.setState({ error: 'Failed to fetch available models' });
        return;
      }
      const models = orderCloudModels(JSON.parse(body));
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
    this.state.setState({ models: models.map((model) => (model.id === id ? { ...model, expanded: true } : model)) });
  }
}

/** Those that are offered: popular ones first, and cheaper ones among equals. */
export function orderCloudModels(offered: readonly CloudModel[]): CloudModel[] {
  return offered
    .filter(({ pricing }) => pricing.prompt >= 0 && pricing.completion < HIGHEST_COMPLETION_PRICE)
    .sort((a, b) => a.pricing.completion - b.pricing.completion)
    .sort((a, b) => b.messageCount - a.messageCount)
    .map((model) => ({ ...model, ...MODEL_ADDITIONAL_INFO[model.id], name: model.name.replace('(free)', '') }));
}

export function foundModels({ models, search }: Pick<CloudModelListState, 'models' | 'search'>): readonly CloudModel[] {
  return models.filter(({ name, description }) => isFound(search, name, description));
}

/** The choice that leaves the choice to the cloud. */
export const recommendedModel = (messageCount: number): CloudModel => ({
  id: RECOMMENDED_MODEL_ID,
  name: 'Veyra Cloud Recommended',
  description: 'Veyra Cloud picks the model that answers best, for each message anew.',
  imageUrl: '',
  pricing: { prompt: 0, completion: 0 },
  messageCount,
});
