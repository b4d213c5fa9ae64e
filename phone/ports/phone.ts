import type { AgentOSIntegrations } from './AgentOSIntegrations.ts';
import type { Alerts } from './alerts.ts';
import type { AppState } from './appState.ts';
import type { Awake } from './awake.ts';
import type { Biometrics } from './biometrics.ts';
import type { CTranslate2 } from './CTranslate2.ts';
import type { Calendar } from './calendar.ts';
import type { Clipboard } from './clipboard.ts';
import type { Contacts } from './contacts.ts';
import type { Control } from './control.ts';
import type { Database } from './database.ts';
import type { Documents } from './documents.ts';
import type { Downloads } from './downloads.ts';
import type { Executorch } from './Executorch.ts';
import type { Entries } from './entries.ts';
import type { Evaluator } from './evaluator.ts';
import type { Fetch } from './fetch.ts';
import type { Files } from './files.ts';
import type { Haptics } from './haptics.ts';
import type { Http } from './http.ts';
import type { Images } from './images.ts';
import type { LiteRtLm } from './LiteRtLm.ts';
import type { LlamaCpp } from './LlamaCpp.ts';
import type { Links } from './links.ts';
import type { Location } from './location.ts';
import type { Monitor } from './monitor.ts';
import type { Notices } from './notices.ts';
import type { Onnx } from './onnx.ts';
import type { Pages } from './pages.ts';
import type { Permissions } from './permissions.ts';
import type { Player } from './player.ts';
import type { RNCubism } from './RNCubism.ts';
import type { Recogniser } from './recogniser.ts';
import type { Sherpa } from './Sherpa.ts';
import type { StableDiffusion } from './StableDiffusion.ts';
import type { Screen } from './screen.ts';
import type { Share } from './share.ts';
import type { SignIn } from './signIn.ts';
import type { Sms } from './sms.ts';
import type { Speech } from './speech.ts';
import type { Store } from './store.ts';
import type { System } from './system.ts';
import type { TaskMgr } from './TaskMgr.ts';
import type { Tokenizers } from './Tokenizers.ts';
import type { VeyraNativeUtils } from './VeyraNativeUtils.ts';
import type { VeyraPdfParser } from './VeyraPdfParser.ts';
import type { Vvdb } from './Vvdb.ts';
import type { Zip } from './zip.ts';

export interface Phone {
  alerts: Alerts;
  appState: AppState;
  awake: Awake;
  biometrics: Biometrics;
  calendar: Calendar;
  clipboard: Clipboard;
  contacts: Contacts;
  control: Control;
  database: Database;
  documents: Documents;
  downloads: Downloads;
  entries: Entries;
  evaluator: Evaluator;
  fetch: Fetch;
  files: Files;
  haptics: Haptics;
  http: Http;
  images: Images;
  links: Links;
  location: Location;
  monitor: Monitor;
  notices: Notices;
  onnx: Onnx;
  pages: Pages;
  permissions: Permissions;
  player: Player;
  recogniser: Recogniser;
  screen: Screen;
  share: Share;
  signIn: SignIn;
  sms: Sms;
  speech: Speech;
  store: Store;
  system: System;
  zip: Zip;
  AgentOSIntegrations: AgentOSIntegrations;
  CTranslate2: CTranslate2;
  Executorch: Executorch;
  LiteRtLm: LiteRtLm;
  LlamaCpp: LlamaCpp;
  RNCubism: RNCubism;
  Sherpa: Sherpa;
  StableDiffusion: StableDiffusion;
  TaskMgr: TaskMgr;
  Tokenizers: Tokenizers;
  VeyraNativeUtils: VeyraNativeUtils;
  VeyraPdfParser: VeyraPdfParser;
  Vvdb: Vvdb;
}

export type PortName = keyof Phone;

let served: Partial<Phone> = {};

/**
 * Sets the implementation of the ports. Called by the page at its start, and by the device for background work and
 * tests.
 */
export function connectPhone(ports: Partial<Phone>): void {
  served = ports;
}

/** All access of the app to files, network, models and hardware. */
export const phone = new Proxy({} as Phone, {
  get(_target, name) {
    const port = served[name as PortName];
    if (!port) throw new Error(`This phone has no "${String(name)}".`);
    return port;
  },
  has: (_target, name) => name in served,
});
