import { CACHES, DOCUMENTS, LLAMACPP_LOG_PATH } from '../../config/folders.ts';
import { getFilenameWithExtFromPath } from '../utils/paths.ts';
import type { InferTaskInput } from './TaskRecord.ts';

/** Replaces old file paths in the input of a task. */
export function withMovedPaths(input: InferTaskInput): InferTaskInput {
  const { modelPath, promptCachePath, logPath } = input;
  return {
    ...input,
    modelPath: moved(modelPath, '/models', DOCUMENTS) ?? modelPath,
    promptCachePath: moved(promptCachePath, '/prompts', CACHES) ?? promptCachePath,
    logPath: moved(logPath, '/app-data', DOCUMENTS) ?? LLAMACPP_LOG_PATH + getFilenameWithExtFromPath(logPath),
  };
}

/** Moves the part of the path from the marker on below the root. Undefined without the marker. */
function moved(path: string, marker: string, root: string): string | undefined {
  if (path.startsWith('content://')) return path;
  const bare = path.replace(/^file:\/\//, '');
  if ([DOCUMENTS, CACHES].some((folder) => bare.startsWith(`${folder}/`))) return bare;
  const at = bare.indexOf(marker);
  return at < 0 ? undefined : root + bare.slice(at);
}
