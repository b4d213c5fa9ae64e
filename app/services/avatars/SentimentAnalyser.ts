/** Judges texts by the words in them. In a page that happens beside it: reading the list alone would hold it up. */
export class SentimentAnalyser {
  /** Oldest first: answers come in the order asked. */
  private readonly waiting: { resolve(comparative: number): void; reject(error: Error): void }[] = [];
  private worker: Worker | undefined;

  /** `comparative` is below 0 for a bad mood and above 0 for a good one. */
  async getSentiment(text: string): Promise<{ comparative: number }> {
    // Without a page there is nothing to hold up.
    if (typeof Worker === 'undefined') {
      const { comparePolarity } = await import('./comparePolarity.ts');
      return { comparative: comparePolarity(text) };
    }
    const worker = this.worker ?? this.start();
    const comparative = await new Promise<number>((resolve, reject) => {
      this.waiting.push({ resolve, reject });
      worker.postMessage(text);
    });
    return { comparative };
  }

  dispose(): void {
    this.worker?.terminate();
    this.fail('The classifier was closed.');
  }

  private start(): Worker {
    const worker = new Worker(new URL('./polarity.worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<number>) => this.waiting.shift()?.resolve(data);
    worker.onerror = () => this.fail('The list of words could not be read.');
    this.worker = worker;
    return worker;
  }

  private fail(message: string): void {
    this.worker = undefined;
    for (const { reject } of this.waiting.splice(0)) reject(new Error(message));
  }
}
