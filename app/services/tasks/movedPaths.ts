import { CACHES, DOCUMENTS, LLAMACPP_LOG_PATH } from '../../config/folders.ts';
import { getFilenameWithExtFromPath } from '../utils/paths.ts';
import type { InferTaskInput } from './TaskRecord.ts';

/** The input of an older job with its files where they lie now. */
export function withMovedPaths(input: InferTaskInput): InferTaskInput {
  const { modelPath, promptCachePath, logPath } = input;
  return {
    ...input,
    modelPath: moved(modelPath, '/models', DOCUMENTS) ?? modelPath,
    promptCachePath: moved(promptCachePath, '/prompts', CACHES) ?? promptCachePath,
    logPath: moved(logPath, '/app-data', DOCUMENTS) ?? LLAMACPP_LOG_PATH + getFilenameWithExtFromPath(logPath),
  };
}

/** Puts what begins with the marker below the root. Nothing for a path without it. */
function moved(path: string, marker: string, root: string): string | undefined {
  if (path.startsWith('content://')) return path;
  const bare = path.replace(/^file:\/\//, '');
  if ([DOCUMENTS, CACHES].some((folder) => bare.startsWith(`${folder}/`))) return bare;
  const at = bare.indexOf(marker);
  return at < 0 ? undefined : root + bare.slice(at);
}
