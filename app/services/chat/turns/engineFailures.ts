import { t } from '../../../i18n/translation.ts';
import { messageOf } from '../../utils/errors.ts';
import type { ChatCore } from './ChatCore.ts';
import { isModelThere, offerModel } from './missingModel.ts';
import { shareReplLog } from './shareReplLog.ts';

const OLD_QUANTS = ['0_4_4', '0_4_8', '0_8_8'];
const OLD_QUANT =
  'You are trying to use an old ARM quant. Please download the new ARM quant which ends with Q4_0 from HuggingFace.';
const INVALID_MODEL =
  'You have selected an invalid model. Please go to the Inference Settings app and double check your selected model fits your selected inference engine.';
const OUT_OF_MEMORY =
  'This computer has not enough free memory. Close other programs, or choose a smaller model or a smaller "Context Length".';
/** How the engine says that no word fits beside what the chat begins with. */
const NO_ROOM = 'fill the whole context';
const LARGER_CONTEXT =
  'The descriptions of you and the character fill the whole context. Choose a larger "Context Length" in "Advanced Settings".';
const LOGS_HELP = 'You can share these logs with the developer to get help on this issue.';
const MISSING_PERMISSION =
  'You have enabled Background Inference. Please enable the appropriate permissions in your system. You can view a tutorial on how to do this in the Background Inference mini-app.';

/** An engine that didn't start, told to the user with what they can do. */
export function alertStartFailure(core: ChatCore, error: unknown): void {
  const message = messageOf(error);
  if (/login|refresh token/i.test(message)) {
    core.alert('Please login first', error);
    core.leaveGuard = false;
    core.request({ kind: 'replace', screen: 'VeyraCloudScreen' }).catch(console.error);
  } else if (message === 'MISSING_PERMISSION') {
    core.alert('Permission denied', MISSING_PERMISSION);
  } else {
    core.alert('Error starting REPL', error);
  }
}

export const needsLargerContext = (report: string | null): boolean => report?.includes(NO_ROOM) ?? false;

/** What an engine on this device reports by itself. */
export function alertEngineError(
  core: ChatCore,
  report: string,
  modelPath: string,
  startAgain: () => Promise<void>,
): void {
  if (!report.includes('failed to initialize llama model')) {
    if (report === 'std::bad_alloc') core.alert('Model error', OUT_OF_MEMORY);
    else core.alert('REPL_ERROR', needsLargerContext(report) ? LARGER_CONTEXT : report);
    return;
  }
  isModelThere(modelPath)
    .then((isThere) => (isThere ? alertInvalidModel(core, report) : offerModel(core, modelPath, startAgain)))
    .catch((error) => core.alert('Error starting REPL', error));
}

function alertInvalidModel(core: ChatCore, report: string): void {
  if (OLD_QUANTS.some((quant) => report.includes(quant))) {
    core.alert('Model error', `${t(OLD_QUANT)}\n\nError: ${report}`);
  } else {
    const text = `${t(INVALID_MODEL)}\n\nError: ${report}\n\n${t(LOGS_HELP)}`;
    core.ask('Model error', text, ['Share Logs', 'OK']).then((pressed) => {
      if (pressed === 0) shareReplLog(core.sessionId);
    }, console.error);
  }
  core.leaveGuard = false;
  core.request({ kind: 'replace', screen: 'InferenceSettingsScreen' }).catch(console.error);
}
