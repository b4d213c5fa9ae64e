import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import { type DownloadProgress, isComplete } from '../downloads/DownloadProgress.ts';
import { type UseCase, UseCaseId } from './USE_CASES.ts';

type Progress = Readonly<Record<string, DownloadProgress>>;

export interface FirstRunState {
  /** Decimal gigabytes. */
  memory: number;
  /** Empty until the device's memory is known. */
  useCases: readonly UseCase[];
  selected: UseCaseId;
  /** By download link. */
  models: Progress;
  /** By screen. */
  apps: Progress;
  /** Apps that no server offers. They don't keep the user from starting. */
  unavailable: readonly MiniAppName[];
  /** This build has a cloud service. */
  hasCloud: boolean;
  /** Downloads are being set up. */
  isStarting: boolean;
  /** Name of the model or app that was installed last. */
  lastInstalled?: string;
}

export const getTotalDownloadSize = ({ model, enabledFeatures }: UseCase) =>
  enabledFeatures.reduce((sum, app) => sum + app.additional_download_bytes, model.modelDownloadSize);

/** 0 to 1, by size. */
export function downloadedShare({ models, apps }: FirstRunState, useCase: UseCase): number {
  const { model, enabledFeatures } = useCase;
  const parts: [size: number, progress?: DownloadProgress][] = [
    [model.modelDownloadSize, models[model.modelDownloadLink]],
    ...enabledFeatures.map((app) => [app.additional_download_bytes, apps[app.screen]] as [number, DownloadProgress?]),
  ];
  const shareOf = (part?: DownloadProgress) => (part?.installing ? 1 : (part?.downloadedPercentage || 0) / 100);
  const done = parts.reduce((sum, [size, progress]) => sum + size * shareOf(progress), 0);
  return done / (getTotalDownloadSize(useCase) || 1);
}

const hasModel = ({ models }: FirstRunState, { model }: UseCase) =>
  !model.modelDownloadLink || isComplete(models[model.modelDownloadLink]);

export const isUseCaseFullyDownloaded = (state: FirstRunState, useCase: UseCase) =>
  hasModel(state, useCase) &&
  useCase.enabledFeatures.every(
    ({ screen, additional_download_bytes: bytes }) =>
      !bytes || state.unavailable.includes(screen) || isComplete(state.apps[screen]),
  );

const hasFailed = ({ models, apps }: FirstRunState, { model, enabledFeatures }: UseCase) =>
  Boolean(models[model.modelDownloadLink]?.failed) || enabledFeatures.some(({ screen }) => apps[screen]?.failed);

/** Whether something is being downloaded, for any use case, and nothing of this one has failed. */
export function isBusyFor(state: FirstRunState, useCase: UseCase): boolean {
  if (state.isStarting) return true;
  if (hasFailed(state, useCase)) return false;
  return [...Object.values(state.models), ...Object.values(state.apps)].some(
    (part) => !part.failed && !isComplete(part),
  );
}

/** What the user can do about a use case. */
export type NextStep =
  | 'none: too weak'
  | 'none: no cloud'
  | 'select'
  /** A mini-app has failed, but chats work without it. */
  | 'select or start'
  | 'wait'
  | 'start';

export function nextStep(state: FirstRunState, useCase: UseCase): NextStep {
  if (useCase.id === UseCaseId.CLOUD && !state.hasCloud) return 'none: no cloud';
  if (isUseCaseFullyDownloaded(state, useCase)) return 'start';
  if (state.memory < useCase.minRamRequired) return 'none: too weak';
  if (isBusyFor(state, useCase)) return 'wait';
  return hasFailed(state, useCase) && hasModel(state, useCase) ? 'select or start' : 'select';
}
