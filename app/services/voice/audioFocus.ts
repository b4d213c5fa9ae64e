interface Actions {
  pause(): void;
  resume(): void;
}

const clients = new Set<AudioClient>();
/** How many chats over the app have the focus. */
let layers = 0;
let isSilenced = false;

/** Speech input or output. It belongs to the layer in which it was created, and is paused while a higher one is open. */
export class AudioClient {
  private readonly layer = layers;

  constructor(private readonly actions: Actions) {}

  get isPaused(): boolean {
    return isSilenced || this.layer < layers;
  }

  register(): void {
    clients.add(this);
  }

  unregister(): void {
    clients.delete(this);
  }

  update(): void {
    if (this.isPaused) this.actions.pause();
    else this.actions.resume();
  }
}

/** For a chat over the app: pauses all other speech until the returned function is called. */
export function requestAudioFocus(): () => void {
  changeLayers(1);
  return () => changeLayers(-1);
}

/** For the locked app: pauses all speech, also what begins meanwhile, until the returned function is called. */
export function silenceAll(): () => void {
  const silence = (silenced: boolean) => {
    isSilenced = silenced;
    updateAll();
  };
  silence(true);
  return () => silence(false);
}

function changeLayers(by: 1 | -1): void {
  layers += by;
  updateAll();
}

function updateAll(): void {
  for (const client of clients) client.update();
}
