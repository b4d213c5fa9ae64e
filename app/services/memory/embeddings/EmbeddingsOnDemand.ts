import { BgeM3EmbeddingService } from '../BgeM3EmbeddingService.ts';
import type { TextEmbeddings } from '../memoryVectors.ts';

/** Loads the model only when the first text comes. Most background runs have none. */
export class EmbeddingsOnDemand implements TextEmbeddings {
  private service: Promise<BgeM3EmbeddingService> | undefined;

  async getEmbeddingsBge(text: string): Promise<Float32Array> {
    this.service ??= BgeM3EmbeddingService.createInstance();
    return (await this.service).getEmbeddingsBge(text);
  }

  async dispose(): Promise<void> {
    const service = await this.service?.catch(() => undefined);
    await service?.dispose();
  }
}
