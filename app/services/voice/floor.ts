interface Steps {
  rest(): void;
  /** Where it was. */
  goOn(): void;
}

const talkers = new Set<Talker>();
let layers = 0;

/** A voice or an ear of the app. It belongs to whoever had the floor when it was made. */
export class Talker {
  private readonly layer = layers;

  constructor(private readonly steps: Steps) {}

  /** Somebody else has the floor. */
  get isResting(): boolean {
    return this.layer < layers;
  }

  join(): void {
    talkers.add(this);
  }

  leave(): void {
    talkers.delete(this);
  }

  hearFloor(): void {
    if (this.isResting) this.steps.rest();
    else this.steps.goOn();
  }
}

/** For what opens over the app and talks itself: all that talk below rest until the returned function is called. */
export function takeFloor(): () => void {
  change(1);
  return () => change(-1);
}

function change(by: 1 | -1): void {
  layers += by;
  for (const talker of talkers) talker.hearFloor();
}
