/*
 * Builds the device from its parts and hands it out as one object. A single context, with the
 * config, the paths, the page link and some shared sets, goes to nearly all parts, and parts that
 * rely on others get them as arguments, so the order of creation follows these dependencies.
 * Whatever registers a closing step through the context is closed again by close, the latest
 * first. The ports stay partial, because the page supplies the operations that need a browser.
 */
import type { Readable } from 'node:stream';
import type { PickedFile } from '../ports/documents.ts';
import type { EngineEvents } from '../ports/engineEvents.ts';
import { Emitter } from '../ports/events.ts';
import type { Phone } from '../ports/phone.ts';
import { createAgentOSIntegrations } from './AgentOSIntegrations.ts';
import { createCTranslate2 } from './CTranslate2.ts';
import { createCalendar } from './calendar.ts';
import { createContacts } from './contacts.ts';
import { type DeviceConfig, type DeviceContext, PageLink } from './context.ts';
import { createControl } from './control.ts';
import { createDatabase } from './database.ts';
import { createDocuments } from './documents.ts';
import { createDownloads } from './downloads.ts';
import { createExecutorch } from './Executorch.ts';
import { createEntries } from './entries.ts';
import { createEvaluator } from './evaluator.ts';
import { createFetch } from './fetch.ts';
import { createFiles } from './files.ts';
import { createHttp } from './http.ts';
import { createImages } from './images.ts';
import { createLiteRtLm } from './LiteRtLm.ts';
import { Engine } from './LlamaCpp/Engine.ts';
import { createLlamaCpp } from './LlamaCpp.ts';
import { createMonitor } from './monitor.ts';
import { createNotices } from './notices.ts';
import { createOnnx } from './onnx.ts';
import { createPages } from './pages.ts';
import { createPermissions } from './permissions.ts';
import { createSherpa } from './Sherpa.ts';
import { createStableDiffusion } from './StableDiffusion.ts';
import { AppPaths } from './shared/AppPaths.ts';
import { receiveFile } from './shared/pickedFiles.ts';
import { createSharedStorage } from './shared/sharedStorage.ts';
import { setAsideForeignLogs } from './shared/sqlite.ts';
import { createSignIn } from './signIn.ts';
import { createSpeech } from './speech.ts';
import { createStore } from './store.ts';
import { createSystem } from './system.ts';
import { createTaskMgr } from './TaskMgr.ts';
import { createTokenizers } from './Tokenizers.ts';
import { createNativeUtils } from './VeyraNativeUtils.ts';
import { createVeyraPdfParser } from './VeyraPdfParser.ts';
import { createVvdb } from './Vvdb.ts';
import { createZip } from './zip.ts';

export interface Device {
  /** The ports that the device serves. The page adds its own. */
  ports: Partial<Phone>;
  /**
   * The same object that the parts hold, so a port added to ownPorts from outside is seen by them
   * too.
   */
  context: DeviceContext;
  page: PageLink;
  /** Stores a file that the user picked in the page. */
  receiveUpload(name: string, content: Readable): Promise<PickedFile>;
  /** Handles the address to which the sign-in service sent the user back. Returns a message for the user. */
  finishSignIn(address: string): Promise<string>;
  /**
   * Runs the closing steps that were registered through the context, and resolves after the last
   * one.
   */
  close(): Promise<void>;
}

/** The device. The server makes it available to a page; background work and tests call it directly. */
export async function createDevice(config: DeviceConfig): Promise<Device> {
  const steps: (() => void | Promise<void>)[] = [];
  const appPaths = new AppPaths(config.dataFolder);
  // Awaited before any part is made, so that they all start with prepared folders.
  await appPaths.prepare();
  // Runs before any part exists. The result matters to the database alone.
  const isPutBack = setAsideForeignLogs(config.dataFolder);
  // Shared by reference: what one holder puts into the sets and maps, all others see.
  const context: DeviceContext = {
    config,
    appPaths,
    page: new PageLink(),
    fileAddresses: { base: '/files' },
    ownPorts: new Set(),
    permissionAnswers: new Map(),
    modelProcesses: new Set(),
    // Puts each new step at the front: steps registered as A, B, C run as C, B, A. A part is thus
    // closed before the parts that registered ahead of it.
    onClose: (step) => steps.unshift(step),
  };
  const files = createFiles(context);
  const storage = await createSharedStorage(context);
  // These four need nothing but the context, so they are made side by side. Calendar and others
  // below take their results and have to wait.
  const [entries, fetch, notices, permissions] = await Promise.all([
    createEntries(context),
    createFetch(context),
    createNotices(context),
    createPermissions(context),
  ]);
  const calendar = await createCalendar(context, notices);
  const contacts = createContacts(context);
  const nativeUtils = createNativeUtils(context, { files, storage });
  const system = createSystem(context);
  const store = await createStore(context);
  const signIn = createSignIn(context, store);
  /** Shared by all chat engines. */
  const engineEvents = new Emitter<EngineEvents>();
  // The engine and the translator are made here and not inside their ports, because TaskMgr has to
  // work with the same instances.
  const engine = new Engine(context);
  const translator = createCTranslate2(context);
  // The properties are evaluated from top to bottom, and each await holds up those below it. The
  // cast to object at the end keeps the type checker from comparing three incomplete ports with
  // their full types.
  const ports: Partial<Phone> = {
    calendar,
    contacts,
    database: createDatabase(context, isPutBack),
    documents: await createDocuments(context, storage),
    downloads: await createDownloads(context, notices),
    entries,
    evaluator: createEvaluator(context),
    fetch,
    files,
    http: createHttp(context),
    images: createImages(context, storage),
    monitor: createMonitor(context),
    notices,
    onnx: createOnnx(context),
    pages: createPages(context),
    permissions,
    signIn,
    store,
    system,
    zip: createZip(context),
    AgentOSIntegrations: createAgentOSIntegrations(context, notices, storage),
    CTranslate2: translator,
    Executorch: createExecutorch(context, engineEvents),
    LiteRtLm: createLiteRtLm(engineEvents),
    LlamaCpp: createLlamaCpp(context, engine, engineEvents, notices),
    StableDiffusion: createStableDiffusion(context, files),
    TaskMgr: await createTaskMgr(context, engine, translator, notices),
    Tokenizers: createTokenizers(context),
    VeyraPdfParser: createVeyraPdfParser(context),
    Vvdb: createVvdb(context),
    // The page adds the operations that need a browser: speaking, listening and running Python.
    ...({ speech: createSpeech(), Sherpa: createSherpa(context), VeyraNativeUtils: nativeUtils } as object),
  };
  // Without config.checks the control port stays undefined, so callers have to allow for that. It
  // gets the very instances that serve the page and therefore sees their state.
  if (config.checks) {
    ports.control = createControl(context, { contacts, entries, fetch, nativeUtils, notices, storage, system });
  }
  return {
    ports,
    context,
    page: context.page,
    receiveUpload: (name, content) => receiveFile(appPaths, name, content),
    finishSignIn: signIn.finish,
    // One step after the other, because a later one may close what an earlier one still used. A
    // step that throws ends the loop and rejects. The array isn't emptied, so a second call runs
    // the steps again, and they have to bear that.
    async close() {
      for (const step of steps) await step();
    },
  };
}
