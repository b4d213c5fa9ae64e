import { open } from 'node:fs/promises';
import { serveThread } from '../../shared/serveThread.ts';
import { ClassifierWriter } from './ClassifierWriter.ts';
import { Safetensors } from './Safetensors.ts';

const operations = {
  /** Converts the published weights to an ONNX model. */
  async convert(source: string, target: string): Promise<void> {
    const weights = await Safetensors.open(source);
    try {
      const file = await open(target, 'w');
      try {
        for (const chunk of new ClassifierWriter(weights).write()) {
          if (chunk instanceof Uint8Array) await file.writeFile(chunk);
          else
            for await (const { buffer, byteOffset, byteLength } of chunk.read())
              await file.writeFile(new Uint8Array(buffer, byteOffset, byteLength));
        }
        await file.sync();
      } finally {
        await file.close();
      }
    } finally {
      await weights.close();
    }
  },
};

export type ClassifierThread = typeof operations;

serveThread(operations);
