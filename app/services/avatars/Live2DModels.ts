import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { t } from '../../i18n/translation.ts';
import { SENTIMENT_EMOJIS, type SentimentLabel } from '../../models/sentiments.ts';
import { isConfirmed, mayReplace, tell } from '../utils/alerts.ts';
import { debounce, ownValue, toggled } from '../utils/values.ts';
import { LIVE2D_PRESET_MODEL_NAMES, type Live2DModel } from './Live2DModel.ts';
import { Live2DService } from './Live2DService.ts';

type Placement = Pick<Live2DModel, 'x' | 'y' | 'scale'>;

interface State {
  models: readonly Live2DModel[];
  /** An archive is being imported. */
  extracting: boolean;
  /** The model in the viewer. It is a copy, which replaces the one in the list when the viewer closes. */
  viewed: Live2DModel | null;
  /** The expression that was played last. */
  playedExpression: string | null;
  /** The expression whose label picker is open. */
  openPicker: string | null;
}

const SAVE_AFTER_MS = 500;

/** The user's Live2D models: lists, imports, deletes and adjusts them. */
export class Live2DModels {
  readonly state = createStore<State>(() => ({
    models: [],
    extracting: false,
    viewed: null,
    playedExpression: null,
    openPicker: null,
  }));
  /** One debounced function for each file and model, so that no change cancels another one. */
  private readonly saves = new Map<string, (model: Live2DModel) => void>();

  async load(): Promise<void> {
    this.state.setState({ models: await Live2DService.getLive2DModels() });
  }

  async import(): Promise<void> {
    try {
      const { files } = await phone.documents.pick();
      const [file] = files;
      if (!file || files.length > 1) return;
      this.state.setState({ extracting: true });
      if (!(await Live2DService.importLive2DModelFromZip(file.uri, mayReplace))) return;
      await this.load();
      tell('Success', 'Live2D model imported successfully! You can now preview it in the app.');
    } catch (error) {
      tell('Error', 'Unable to import Live2D model. Detailed error message: {{error}}', { error });
    } finally {
      this.state.setState({ extracting: false });
    }
  }

  async delete(name: string): Promise<void> {
    const title = 'Delete Live2D Model';
    if (LIVE2D_PRESET_MODEL_NAMES.includes(name)) return tell(title, 'Preset models cannot be deleted.');
    const question = 'Are you sure you want to delete the model "{{name}}"?';
    if (!(await isConfirmed(title, question, { text: 'Delete', style: 'destructive' }, { name }))) return;
    try {
      await Live2DService.deleteLive2DModel(name);
      this.state.setState(({ models }) => ({ models: models.filter((model) => model.name !== name) }));
      tell('Success', 'Live2D model "{{name}}" deleted successfully.', { name });
    } catch (error) {
      tell('Error', 'Unable to delete Live2D model "{{name}}". Detailed error message: {{error}}', { name, error });
    }
  }

  view(model: Live2DModel): void {
    this.state.setState({ viewed: { ...model } });
  }

  closeViewer(): void {
    this.state.setState(({ models, viewed }) => ({
      models: models.map((model) => (model.name === viewed?.name ? viewed : model)),
      viewed: null,
    }));
  }

  /** Changes position and size of the viewed model by these values. */
  place(by: Partial<Placement>): void {
    const { viewed } = this.state.getState();
    if (!viewed) return;
    const { x = 0, y = 0, scale = 0 } = by;
    const moved = { ...viewed, x: viewed.x + x, y: viewed.y + y, scale: viewed.scale + scale };
    this.state.setState({ viewed: moved });
    this.saveSoon('config', moved);
  }

  play(expression: string): void {
    this.state.setState({ playedExpression: expression });
    phone.RNCubism.setExpression(expression);
  }

  /** Opens or closes the label picker of an expression. */
  choose(expression: string): void {
    this.state.setState(({ openPicker }) => ({ openPicker: openPicker === expression ? null : expression }));
  }

  toggleLabel(expression: string, label: SentimentLabel): void {
    const { viewed } = this.state.getState();
    if (!viewed) return;
    try {
      const labels = withToggled(ownValue(viewed.sentimentsMap, expression), label);
      const changed = { ...viewed, sentimentsMap: { ...viewed.sentimentsMap, [expression]: labels } };
      this.state.setState({ viewed: changed });
      this.saveSoon('map', changed);
    } catch (error) {
      tell('Error', 'Unable to set sentiment map for Live2D expression. Detailed error message: {{error}}', { error });
    }
  }

  private saveSoon(file: 'config' | 'map', model: Live2DModel): void {
    const key = `${file} ${model.name}`;
    const save = this.saves.get(key) ?? debounce((latest: Live2DModel) => this.save(file, latest), SAVE_AFTER_MS);
    this.saves.set(key, save);
    save(model);
  }

  private async save(file: 'config' | 'map', model: Live2DModel): Promise<void> {
    try {
      // For a model that was deleted meanwhile this fails, because its folder doesn't exist.
      if (file === 'config') await Live2DService.saveLive2DModelConfig(model);
      else await Live2DService.saveLive2DModelSentimentMap(model);
    } catch (error) {
      console.warn(`The changes to ${model.name} were not saved:`, error);
    }
  }
}

/** The value comes from a file, so it may have any type. */
export const labelsOf = (list: unknown): string[] => (typeof list === 'string' && list ? list.split(',') : []);

/** The text on the button of an expression. */
export function labelSummary(list: unknown): string {
  const labels = labelsOf(list);
  return labels.length > 1 ? `+${labels.length} ${t('sentiments')}` : t(labels[0] ?? 'neutral');
}

function withToggled(list: unknown, label: SentimentLabel): string {
  if (list !== undefined && typeof list !== 'string') throw new Error('Its labels are not a text.');
  return toggled<string>(labelsOf(list), label)
    .filter((one) => Object.hasOwn(SENTIMENT_EMOJIS, one))
    .join(',');
}
