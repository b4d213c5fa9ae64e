/** What a chat holds as long as it is open. */
export class ChatResources {
  isReleased = false;
  private readonly releases: (() => unknown)[] = [];

  /** `release` is called when the chat closes, or at once when it has. */
  add(release: () => unknown): void {
    if (this.isReleased) callSafely(release);
    else this.releases.push(release);
  }

  /** The latest comes first: it may use an earlier one. */
  release(): void {
    this.isReleased = true;
    for (const release of this.releases.splice(0).reverse()) callSafely(release);
  }
}

async function callSafely(release: () => unknown): Promise<void> {
  try {
    await release();
  } catch (error) {
    console.warn('A resource of a chat was not released:', error);
  }
}
