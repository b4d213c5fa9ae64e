/*
 * Gives the app its language model functions on this device by passing each call on: chats go to
 * ChatRuns, single inferences and the preparation of devices to the engine, pictures to
 * describePicture. Text comes back as events that carry the name of their run; an inference also
 * settles its own promise, while a failing chat reports an event. The devices set by
 * llamaBackendInit are read whenever a later chat or inference starts, so a new choice doesn't
 * reach those already running.
 */
import { availableParallelism } from 'node:os';
import type { EngineEvents } from '../ports/engineEvents.ts';
import type { Emitter } from '../ports/events.ts';
import { inTurn } from '../ports/inTurn.ts';
import type { LlamaCpp } from '../ports/LlamaCpp.ts';
import type { Notices } from '../ports/notices.ts';
import type { DeviceContext } from './context.ts';
import { ACCELERATORS } from './LlamaCpp/accelerators.ts';
import { ChatRuns } from './LlamaCpp/ChatRuns.ts';
import { chatTemplateOf, contextLengthOf } from './LlamaCpp/chatTemplate.ts';
import { describePicture } from './LlamaCpp/describePicture.ts';
import type { Engine } from './LlamaCpp/Engine.ts';
import type { RunningCall } from './LlamaCpp/EngineProcess.ts';
import { grammarOfSchema } from './LlamaCpp/grammarOfSchema.ts';
import { processorHas } from './LlamaCpp/processorHas.ts';
import type { Command } from './LlamaCpp/protocol.ts';

const BACKGROUND_NOTICE = {
  id: 'veyra-background-chat',
  channelId: 'veyra-taskmgr',
  category: 'reply',
  title: 'Veyra is thinking',
};
/** When the device shuts down, open chats have this time to write their session files. */
const CLOSING_MS = 10_000;

export function createLlamaCpp(
  context: DeviceContext,
  engine: Engine,
  events: Emitter<EngineEvents>,
  notices: Pick<Notices, 'show' | 'remove'>,
): LlamaCpp {
  const { appPaths, page, permissionAnswers, modelProcesses } = context;
  // Keyed by call and not by run, because several inferences may share a run name. An entry lives
  // until its answer settles.
  const inferring = new Map<RunningCall<string>, string>();

  const chats = new ChatRuns(engine, context, {
    report: (run, name, payload) => events.emit(name, payload, { run }),
    // False also comes when an idle background chat is closed, so there may be no notice left to
    // remove.
    backgroundWork(isWorking) {
      const noted = isWorking ? notices.show(BACKGROUND_NOTICE) : notices.remove(BACKGROUND_NOTICE.id);
      // If the notice can't be shown, the chat continues without it.
      noted.catch(console.error);
    },
  });
  // Without a stored answer the permission counts as granted.
  const mayAppearOnTop = () => permissionAnswers.get('appearOnTop') ?? true;

  // Closed chats may still be writing. Their session files are checked as each one ends, because
  // the page is detached by then; this call handles those that ended earlier.
  page.on('detached', () => {
    chats.closeAll();
    chats.forgetOutdated().catch(console.error);
  });
  context.onClose(async () => {
    chats.closeAll();
    // The engine must outlive this wait, since the chats write their files in it. The unreferenced
    // timer doesn't keep the process running.
    await Promise.race([chats.allEnded(), new Promise((resolve) => setTimeout(resolve, CLOSING_MS).unref())]);
    await engine.end();
  });

  return {
    on: (event, listener) => events.on(event, listener),

    async repl_start(options, run = '') {
      // Returns before the model is loaded. A chat that is open under the same name is closed
      // first.
      chats.start(options, run, false);
    },
    async startReplWidget(options, run = '') {
      if (!mayAppearOnTop()) throw new Error('MISSING_PERMISSION');
      chats.start(options, run, true);
    },
    async killReplWidget() {
      chats.closeBackground();
    },

    // With flag 1 the text is a control word, with flag 0 a message: "KILL" closes the chat under
    // flag 1 but is sent to the model under flag 0.
    async repl_send_msg(text, flag, grammar, mode, image, run, mustFit) {
      const stopsAll = flag === 1 && text === 'STOP_INFER';
      // Without a run name, STOP leaves inferences alone and reaches only the latest chat.
      const stopsOwn = flag === 1 && text === 'STOP' && run !== undefined;
      for (const [call, ofRun] of inferring) {
        if (stopsAll || (stopsOwn && ofRun === run)) call.tell({ kind: 'stop' });
      }
      if (stopsAll) return;
      const chat = chats.find(run);
      const isKill = text === (flag === 1 ? 'KILL' : '###KILL###');
      if (isKill) chats.close(chat);
      else if (flag === 1 && chat && text === 'STOP') await chats.tell(chat, { kind: 'stop' });
      else if (flag === 0) {
        if (!chat) throw new Error('The language model has stopped. Open the chat again to go on.');
        // Passed on as a promise, so that the message takes its place in the queue before its
        // picture's path is resolved. Awaited here, a later command could overtake it.
        const input = async (): Promise<Command> => ({
          kind: 'input',
          text,
          grammar: grammar ?? '',
          mode: mode ?? null,
          image: image ? await appPaths.realSource(image) : undefined,
          mustFit: mustFit ?? false,
        });
        await chats.tell(chat, input());
      }
    },

    async infer(
      model,
      cacheFile,
      logFile,
      prompt,
      stopString,
      grammar,
      contextSize,
      _a,
      _b,
      _c,
      _d,
      tokenLimit,
      _e,
      run = '',
    ) {
      const input = {
        devices: engine.devices,
        workFolder: appPaths.workFolder,
        model: await appPaths.realSource(model),
        cacheFile: await appPaths.real(cacheFile),
        logFile: await appPaths.real(logFile),
        prompt,
        stopString,
        grammar: grammar ?? '',
        contextSize,
        tokenLimit,
        isJob: false,
      };
      const call = engine.call('infer', input, ([name, payload]) => {
        if (name === 'INFER_MSG') events.emit(name, payload, { run });
      });
      // No await may come between the call and this line, or a stop could miss the inference.
      inferring.set(call, run);
      return call.answer.finally(() => inferring.delete(call));
    },

    async llamaBackendInit(devices) {
      const call = engine.call('prepare', devices);
      // The processor is always available, so the caller doesn't wait for an answer.
      if (devices) await call.answer;
      else call.answer.catch(() => {});
      // If preparing the chosen devices fails, this isn't reached and the former choice stays.
      engine.devices = devices;
    },

    chatTemplateOf: async (model) => chatTemplateOf(await appPaths.realSource(model)),
    contextLengthOf: async (model) => contextLengthOf(await appPaths.realSource(model)),

    async describe_img(model, image, projector) {
      const request = {
        model: await appPaths.realSource(model),
        image: await appPaths.realSource(image),
        projector: await appPaths.realSource(projector),
      };
      // One picture at a time, because each call loads the model again.
      return inTurn(describePicture, () =>
        describePicture(request, (id, runs) => (runs ? modelProcesses.add(id) : modelProcesses.delete(id))),
      );
    },

    accelerators: async () => ACCELERATORS,
    json_schema_to_grammar: async (schema) => grammarOfSchema(schema),
    getNumberOfCPUCores: async () => availableParallelism(),
    isCPUDotProdSupported: () => processorHas('dotProduct'),
    isCPUi8mmSupported: () => processorHas('i8mm'),
    isAppearOnTopGranted: async () => mayAppearOnTop(),
  };
}
