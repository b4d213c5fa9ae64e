import { messageOf } from '../../utils/errors.ts';
import type { ChatCore } from './ChatCore.ts';
import { shareReplLog } from './shareReplLog.ts';

const OLD_QUANTS = ['0_4_4', '0_4_8', '0_8_8'];
const OLD_QUANT =
  'You are trying to use an old ARM quant. Please download the new ARM quant which ends with Q4_0 from HuggingFace.';
const INVALID_MODEL =
  'You have selected an invalid model. Please go to the Inference Settings app and double check your selected model fits your selected inference engine.';
const OUT_OF_MEMORY = 'Out of memory. Please close any background apps and restart Veyra.';
const LOGS_HELP = 'You can share these logs with the developer to get help on this issue.';
const MISSING_PERMISSION =
  'You have enabled Background Inference. Please enable the appropriate permissions in your system. You can view a tutorial on how to do this in the Background Inference mini-app.';

/** An engine that didn't start, told to the user with what he can do. */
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

/** What an engine on this device reports by itself. */
export function alertEngineError(core: ChatCore, report: string): void {
  if (!report.includes('failed to initialize llama model')) {
    core.alert('REPL_ERROR', report === 'std::bad_alloc' ? OUT_OF_MEMORY : report);
    return;
  }
  if (OLD_QUANTS.some((quant) => report.includes(quant))) {
    core.alert('Model error', `${core.t(OLD_QUANT)}\n\nError: ${report}`);
  } else {
    const text = `${core.t(INVALID_MODEL)}\n\nError: ${report}\n\n${core.t(LOGS_HELP)}`;
    core.ask('Model error', text, ['Share Logs', 'OK']).then((pressed) => {
      if (pressed === 0) shareReplLog(core.sessionId, (text) => core.t(text));
    }, console.error);
  }
  core.leaveGuard = false;
  core.request({ kind: 'replace', screen: 'InferenceSettingsScreen' }).catch(console.error);
}
