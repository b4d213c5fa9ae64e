import { t } from '../../../i18n/translation.ts';
import { SIGN_IN_FIRST } from '../../cloud/withAccount.ts';
import { shownPath } from '../../engines/engineNames.ts';
import { damagedModel, isModelThere } from '../../engines/modelFiles.ts';
import { ask } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { getFilenameWithExtFromPath } from '../../utils/paths.ts';
import type { ChatCore } from './ChatCore.ts';
import { aboutEngine, offerModel } from './missingModel.ts';
import { shareReplLog } from './shareReplLog.ts';

const DAMAGED = /file is damaged|no GGUF file/;
const OLD_QUANTS = ['0_4_4', '0_4_8', '0_8_8'];
const OLD_QUANT =
  'You are trying to use an old ARM quant. Please download the new ARM quant which ends with Q4_0 from HuggingFace.';
const INVALID_MODEL =
  'You have selected an invalid model. Please go to the Inference Settings app and double check your selected model fits your selected inference engine.';
const OUT_OF_MEMORY =
  'This computer has not enough free memory. Close other programs, or choose a smaller model or a smaller "Context Length".';
/** In the engine's error when the system prompt alone is too long. */
const NO_ROOM = 'fill the whole context';
/** In errors of all kinds of chat. */
const NO_MODEL = /^No model is selected/;
const NEEDS_LOGIN = /login|refresh token/i;
const NEEDS_MODEL =
  /^(?:No model is selected|This model isn't on this computer)|failed to initialize llama model|^Model path must be|roleplay only supports local/;
const LARGER_CONTEXT =
  'The descriptions of you and the character fill the whole context. Choose a larger "Context Length" in "Advanced Settings".';
const LOGS_HELP = 'You can share these logs with the developer to get help on this issue.';
const MISSING_PERMISSION =
  'You have enabled Background Inference. Please enable the appropriate permissions in your system. You can view a tutorial on how to do this in the Background Inference mini-app.';

/** Tells the user why the engine didn't start, and offers the screen where they can solve that. */
export function alertStartFailure(core: ChatCore, error: unknown): void {
  const message = messageOf(error);
  if (NEEDS_LOGIN.test(message)) {
    offerScreen(core, ['Please login first', message, 'Login'], 'VeyraCloudScreen');
  } else if (NO_MODEL.test(message)) {
    offerScreen(core, ['No model is selected yet.', '', 'Choose a model'], 'InferenceSettingsScreen');
  } else if (message === 'MISSING_PERMISSION') {
    core.alert('Permission denied', MISSING_PERMISSION);
  } else {
    core.alert('Error starting REPL', error);
  }
}

/** For a request to the engine. A user whose session has ended meanwhile can sign in. */
export function alertRequestFailure(core: ChatCore, title: string, error: unknown): void {
  if (messageOf(error).includes(SIGN_IN_FIRST)) alertStartFailure(core, error);
  else core.alert(title, error);
}

function offerScreen(
  core: ChatCore,
  [title, message, way]: [title: string, message: string, way: string],
  screen: 'VeyraCloudScreen' | 'InferenceSettingsScreen',
): void {
  core
    .ask(title, message, ['Cancel', way])
    .then((pressed) => (pressed === 1 ? core.request({ kind: 'open', screen }) : undefined))
    .catch(console.error);
}

export type Remedy = 'login' | 'model' | 'mini-app' | 'context length';

/** What the user can change to solve the problem; undefined when that isn't known. */
export function findRemedy(engineError: string | null): Remedy | undefined {
  if (engineError && NEEDS_LOGIN.test(engineError)) return 'login';
  if (engineError?.includes(NO_ROOM)) return 'context length';
  if (engineError?.startsWith('Embedding model not found')) return 'mini-app';
  return engineError && NEEDS_MODEL.test(engineError) ? 'model' : undefined;
}

/** For errors that an engine on this device reports at any time. */
export function alertEngineError(
  core: ChatCore,
  report: string,
  modelPath: string,
  startAgain: () => Promise<void>,
): void {
  if (!report.includes('failed to initialize llama model')) {
    if (report === 'std::bad_alloc') core.alert('Model error', OUT_OF_MEMORY);
    else core.alert('REPL_ERROR', findRemedy(report) === 'context length' ? LARGER_CONTEXT : report);
    return;
  }
  isModelThere(modelPath)
    .then((isThere) => (isThere ? alertInvalidModel(core, report, modelPath) : offerModel(core, modelPath, startAgain)))
    .catch((error) => core.alert('Error starting REPL', error));
}

async function alertInvalidModel(core: ChatCore, report: string, modelPath: string): Promise<void> {
  if (DAMAGED.test(report)) {
    const damaged = damagedModel(getFilenameWithExtFromPath(shownPath(modelPath)));
    // Choosing another current engine wouldn't help this character.
    const substitute = await core.engine.client.findSubstitute?.();
    core.alert('Model error', substitute ? `${damaged}\n\n${aboutEngine(substitute)}` : damaged);
  } else if (OLD_QUANTS.some((quant) => report.includes(quant))) {
    core.alert('Model error', `${t(OLD_QUANT)}\n\n${t('Error:')} ${report}`);
  } else {
    const text = `${t(INVALID_MODEL)}\n\n${t('Error:')} ${report}\n\n${t(LOGS_HELP)}`;
    ask('Model error', text, [{ text: 'Share Logs' }, { text: 'OK', style: 'cancel' }]).then((pressed) => {
      if (pressed === 0) shareReplLog(core.sessionId);
    }, console.error);
  }
  core.request({ kind: 'replace', screen: 'InferenceSettingsScreen' }).catch(console.error);
}
