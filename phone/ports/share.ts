import type { Path } from './paths.ts';

export interface Share {
  isAvailable(): Promise<boolean>;
  open(content: { path?: Path; message?: string; title?: string; type?: string }): Promise<{ shared: boolean }>;
}
