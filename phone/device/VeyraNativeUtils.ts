/*
 * Brings together what the page asks of the device: texts in PNGs, picture conversion, shared
 * documents, the log and restarts. Sources are read whole through `read`, and results are written
 * through `files`. The waiting intent and the event emitter are shared between the methods:
 * `launch` leaves an intent and asks for a restart, and `getIntent` collects it.
 */
import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { Files } from '../ports/files.ts';
import type { VeyraNativeUtilsPageSide } from '../ports/pageSide.ts';
import type { Source } from '../ports/paths.ts';
import { findPNGtEXtChunkData, modifyOrInsertPNGtEXtChunk } from '../ports/png.ts';
import type { VeyraNativeUtils } from '../ports/VeyraNativeUtils.ts';
import type { DeviceContext } from './context.ts';
import { fileError, normalisePath } from './shared/AppPaths.ts';
import { BufferedEmitter } from './shared/BufferedEmitter.ts';
import { LENIENT } from './shared/imageOptions.ts';
import { documentName, type SharedStorage } from './shared/sharedStorage.ts';
import { Logcat } from './VeyraNativeUtils/logcat.ts';
import { createPython } from './VeyraNativeUtils/python.ts';

/** Without the operations that the page provides, which runs Python. */
export interface DeviceNativeUtils extends Omit<VeyraNativeUtils, 'execPython'>, Omit<VeyraNativeUtilsPageSide, 'on'> {
  on: VeyraNativeUtilsPageSide['on'];
  /** Reloads the page with this intent. */
  launch(intent: { action: string; text: string }): void;
}

interface OtherPorts {
  files: Files;
  storage: SharedStorage;
}

export function createNativeUtils(context: DeviceContext, otherPorts: OtherPorts): DeviceNativeUtils {
  const { appPaths, permissionAnswers, onClose } = context;
  const { files, storage } = otherPorts;
  const logcat = new Logcat(files);
  onClose(() => logcat.stop());
  let intent: { action: string; text: string } | null = null;
  const events = new BufferedEmitter<{ restart: undefined; logging: undefined }>((event) => {
    if (event === 'logging' && logcat.capturing) events.emit('logging', undefined);
  });

  const read = async (source: Source) =>
    readFile(await appPaths.realSource(source)).catch((error) => {
      // Errors of the reading are reported with the source that the caller gave, not with the real
      // path.
      throw fileError(error, source);
    });

  return {
    ...createPython(context),
    on: (event, listener) => events.on(event, listener),
    async getIntent() {
      const given = intent;
      // Handed out once, so that a later reload doesn't act on the same intent again. A second
      // `launch` before that replaces the first.
      intent = null;
      return given;
    },
    copyFile: (source, target, onProgress) => files.copy(source, target, onProgress),
    async getContentUriMetadata(uri) {
      const name = documentName(uri);
      const { size } = await stat(await storage.real(uri)).catch((error) => {
        // Only the document's name goes into the error, not the real path behind the uri.
        throw fileError(error, name);
      });
      return { _display_name: name, _size: size };
    },
    takePersistableUriPermission: (uri) => storage.keep(uri),
    releasePersistableUriPermission: (uri) => storage.letGo(uri),
    async androidCopyFileToSafDirectory(path, folderUri) {
      // The document is created first, because the copy needs it as its target. It takes the last
      // part of the path: "/documents/a/b.txt" becomes "b.txt".
      await files.copy(path, await storage.create(folderUri, basename(normalisePath(path))));
    },
    readPngTextChunk: async (source, keyword) => findPNGtEXtChunkData(await read(source), keyword),
    async modifyPngTextChunk(source, target, keyword, text) {
      // The picture is completely in memory before anything is written, so source and target may
      // be the same file.
      const png = await read(source);
      await files.writeBytes(target, modifyOrInsertPNGtEXtChunk(png, keyword, text));
    },
    async convertJPG2PNG(source, target) {
      const picture = await read(source);
      // Loaded only when a picture is converted; later calls get the module that is already there.
      const { default: sharp } = await import('sharp');
      // The rotation is applied to the pixels, because the output doesn't carry over the
      // orientation mark of the JPEG. Without this step, a photo taken upright could lie on its
      // side.
      await files.writeBytes(target, await sharp(picture, LENIENT).autoOrient().png().toBuffer());
    },
    async startLogCat() {
      // Capturing begins before the event, so that lines sent in answer to it find the log
      // running.
      await logcat.start();
      events.emit('logging', undefined);
    },
    async log(lines) {
      logcat.add(lines);
    },
    async forceRestart() {
      events.emit('restart', undefined);
    },
    // A page can't mute other programs, so no permission is needed.
    checkNotificationPermission: async () => permissionAnswers.get('doNotDisturb') ?? true,
    async requestNotificationPermission() {},
    launch(given) {
      // Set before the event, so that the restarted page finds it.
      intent = given;
      events.emit('restart', undefined);
    },
  };
}
