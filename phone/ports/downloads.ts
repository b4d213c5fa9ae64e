import type { Events } from './events.ts';
import type { Path } from './paths.ts';

export interface DownloadRequest {
  /** Can be a URL. */
  id: string;
  url: string;
  destination: Path;
  allowedOverRoaming: boolean;
  allowedOverMetered: boolean;
}

export interface DownloadTask {
  id: string;
  state: 'PENDING' | 'DOWNLOADING' | 'PAUSED' | 'DONE';
  bytesDownloaded: number;
  /** 0 if unknown. */
  bytesTotal: number;
}

export interface Downloads
  extends Events<{
    begin: { id: string; expectedBytes: number };
    progress: { id: string; bytesDownloaded: number; bytesTotal: number };
    done: { id: string };
    error: { id: string; errorCode: number; error: string };
  }> {
  configure(options: { notices: boolean; group: string; log: boolean }): Promise<void>;
  create(request: DownloadRequest): Promise<void>;
  list(): Promise<DownloadTask[]>;
  start(id: string): Promise<void>;
  resume(id: string): Promise<void>;
  stop(id: string): Promise<void>;
  release(id: string): Promise<void>;
}
