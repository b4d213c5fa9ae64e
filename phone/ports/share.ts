import type { Path } from './places.ts';

export interface Share {
  isAvailable(): Promise<boolean>;
  open(content: { path?: Path; message?: string; title?: string; type?: string }): Promise<{ shared: boolean }>;
}
