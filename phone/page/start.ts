/*
 * Opens the connection to the device, assembles the app's `phone` from the ports it serves, and
 * then attaches the listeners and services around it. Some ports go to the app as they come, some
 * are wrapped by page modules, and others are supplied by the page without a device port.
 * `connectPhone` has to come before the listeners that use `phone`, and incoming requests are
 * handled last, once the rest is set up.
 */
import type { Calendar } from '../ports/calendar.ts';
import type { Documents } from '../ports/documents.ts';
import type { Notices } from '../ports/notices.ts';
import { NO_ANSWER } from '../ports/PendingCalls.ts';
import type {
  CalendarPageSide,
  ControlPageSide,
  DocumentsPageSide,
  EntriesPageSide,
  NoticesPageSide,
  PermissionsPageSide,
  VeyraNativeUtilsPageSide,
} from '../ports/pageSide.ts';
import { connectPhone, type Phone, phone } from '../ports/phone.ts';
import type { SherpaPageSide } from '../ports/Sherpa.ts';
import type { SignInDevice } from '../ports/signIn.ts';
import type { SpeechPageSide } from '../ports/speech.ts';
import type { VeyraNativeUtils } from '../ports/VeyraNativeUtils.ts';
import { activity } from './activity.ts';
import { createAlerts } from './alerts.tsx';
import { appState } from './appState.ts';
import { awake } from './awake.ts';
import { createBiometrics } from './biometrics.ts';
import { showOpenedEvents } from './calendar.tsx';
import { clipboard } from './clipboard.ts';
import { connection } from './connection.ts';
import { watchConnection } from './connectionNotice.tsx';
import { createDocuments } from './documents.tsx';
import { haptics } from './haptics.ts';
import { createImages } from './images.tsx';
import { handleIncomingRequests } from './incomingRequests.ts';
import { createLinks } from './links.ts';
import { phoneLocation } from './location.ts';
import { createMonitor } from './monitor.ts';
import { serveNativeUtils } from './nativeUtils.ts';
import { createNotices } from './notices.tsx';
import { overridePort } from './overridePort.ts';
import { answerPermissions } from './permissions.ts';
import { createPlayer, stopSounds } from './player.ts';
import { createPython } from './python.ts';
import { cubism } from './RNCubism.ts';
import { recogniser } from './recogniser.ts';
import { PageSherpa } from './Sherpa.ts';
import { screen } from './screen.ts';
import { serviceWorker } from './serviceWorker.ts';
import { createShare } from './share.tsx';
import { openSignInWindows } from './signIn.ts';
import { createSms } from './sms.ts';
import { PageSpeech } from './speech.ts';
import { testCommands } from './testCommands.ts';

/** The device's ports, with the internal operations that only the page uses. */
type Device = Omit<Phone, 'speech' | 'Sherpa'> & {
  calendar: Calendar & CalendarPageSide;
  /**
   * Can be undefined at run time despite this type, so `startPhone` checks it before use.
   */
  control: ControlPageSide;
  documents: Documents & DocumentsPageSide;
  entries: EntriesPageSide;
  notices: Notices & NoticesPageSide;
  permissions: PermissionsPageSide;
  signIn: SignInDevice;
  /**
   * Just the device's side of speech. `PageSpeech` builds the app's port on top of it, which is
   * why the phone's own type for it is omitted above; the same goes for `Sherpa`.
   */
  speech: SpeechPageSide;
  Sherpa: SherpaPageSide;
  VeyraNativeUtils: VeyraNativeUtils & VeyraNativeUtilsPageSide;
};

/** Leaves the time before to the first screen. */
const WORKER_AFTER_MS = 2000;

/** Connects the page to the device and hands the app its phone. */
export async function startPhone(): Promise<void> {
  // Called before `open`, so that it is already in place while the connection is being opened.
  watchConnection();
  const served = await connection.open();
  // Turns a served name such as "store" into an entry `store: connection.port('store')`. The cast
  // checks nothing: a port that the device doesn't serve is simply missing here.
  const device = Object.fromEntries(served.map((name) => [name, connection.port(name)])) as unknown as Device;
  const { files } = device;
  const alerts = createAlerts();
  const links = createLinks(alerts);

  // The device's ports are spread first, so the keys after them win. A port without such a key,
  // like `store`, reaches the app as the device serves it. Moving the spread to the end would undo
  // the wrappers.
  connectPhone({
    ...device,
    alerts,
    appState,
    awake,
    biometrics: createBiometrics(device.store),
    clipboard,
    documents: createDocuments(device.documents, files, alerts),
    haptics,
    images: createImages(device.images, files, alerts),
    links,
    location: phoneLocation,
    monitor: createMonitor(device.monitor),
    notices: createNotices(device.notices, files),
    player: createPlayer(files),
    recogniser,
    screen,
    share: createShare(files, clipboard),
    sms: createSms(links),
    speech: new PageSpeech(device.speech),
    system: overridePort(device.system, { locales }),
    RNCubism: cubism,
    Sherpa: new PageSherpa(device.Sherpa),
    VeyraNativeUtils: overridePort<VeyraNativeUtils>(device.VeyraNativeUtils, {
      ...createPython(device.VeyraNativeUtils),
      // Also if the device has ended: what the app goes on with may be from before a restore.
      async forceRestart() {
        // The restart is sent only after this resolves; if it rejects, the caller gets that error
        // and nothing is sent.
        await connection.ready();
        await device.VeyraNativeUtils.forceRestart();
      },
    }),
  });

  // Another window has taken over.
  connection.on('change', (state) => {
    if (state !== 'replaced') return;
    stopSounds();
    // Without a run, `stop` drops the waiting texts as well as the current one, so no further text
    // follows. The listener waits for none of these calls.
    void phone.speech.stop();
    void phone.Sherpa.stopTts();
    void phone.Sherpa.stopRecognisingVoice();
    void recogniser.destroy();
  });
  // A device that has ended can't report that its chats and pictures are lost.
  connection.on('change', (state) => {
    if (state !== 'lost') return;
    connection.raise('LlamaCpp', 'REPL_ERROR', `The language model has stopped: ${NO_ANSWER}`);
    connection.raise('StableDiffusion', 'SD_ERROR', NO_ANSWER);
  });
  // The app saves what it holds whenever it goes out of view.
  connection.on('leaving', () => activity.override('background'));
  if (device.control) {
    // Sets `isUnderTest`, which is false until then, and starts passing on the device's commands.
    testCommands.follow(device.control);
    Object.assign(globalThis, { veyraPhone: phone });
  }
  answerPermissions(device.permissions, alerts);
  showOpenedEvents(device.calendar);
  openSignInWindows(device.signIn, alerts);
  serveNativeUtils(device.VeyraNativeUtils);
  // The delay counts from here, after the ports are connected, not from the loading of the page.
  setTimeout(serviceWorker, WORKER_AFTER_MS);
  // Awaited, so a failure in here rejects `startPhone`, although the phone is already connected.
  await handleIncomingRequests(device.entries, device.notices, alerts);
}

/**
 * Keeps the user's order of preference but drops region and script: "de-AT" becomes "de".
 * Duplicates stay, so "en-US" and "en" give "en" twice.
 */
const locales = async () => navigator.languages.map((tag) => ({ languageCode: new Intl.Locale(tag).language }));
