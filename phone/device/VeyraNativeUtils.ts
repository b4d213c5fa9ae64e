import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { Files } from '../ports/files.ts';
import type { VeyraNativeUtilsPageSide } from '../ports/pageSide.ts';
import type { Source } from '../ports/places.ts';
import { findPNGtEXtChunkData, modifyOrInsertPNGtEXtChunk } from '../ports/png.ts';
import type { VeyraNativeUtils } from '../ports/VeyraNativeUtils.ts';
import type { DeviceContext } from './context.ts';
import { AS_BROWSERS_READ } from './shared/asBrowsersRead.ts';
import { Audience } from './shared/audience.ts';
import { missing, plainPath } from './shared/places.ts';
import { documentName, type SharedStorage } from './shared/sharedStorage.ts';
import { Logcat } from './VeyraNativeUtils/logcat.ts';
import { createPython } from './VeyraNativeUtils/python.ts';

export interface DeviceNativeUtils extends VeyraNativeUtils, Omit<VeyraNativeUtilsPageSide, 'on'> {
  on: VeyraNativeUtilsPageSide['on'];
  /** Opens the page anew with this intent. */
  launch(intent: { action: string; text: string }): void;
}

interface Neighbours {
  files: Files;
  storage: SharedStorage;
}

export function createNativeUtils(context: DeviceContext, neighbours: Neighbours): DeviceNativeUtils {
  const { places, permissionAnswers, onClose } = context;
  const { files, storage } = neighbours;
  const logcat = new Logcat(files);
  onClose(() => logcat.stop());
  let intent: { action: string; text: string } | null = null;
  const events = new Audience<{ restart: undefined; logging: boolean }>((event) => {
    if (event === 'logging' && logcat.capturing) events.emit('logging', true);
  });

  const read = async (source: Source) =>
    readFile(await places.realSource(source)).catch((error) => {
      throw missing(error, source);
    });

  return {
    ...createPython(context),
    on: (event, listener) => events.on(event, listener),
    async getIntent() {
      const given = intent;
      intent = null;
      return given;
    },
    copyFile: (source, target, onProgress) => files.copy(source, target, onProgress),
    async getContentUriMetadata(uri) {
      const name = documentName(uri);
      const { size } = await stat(await storage.real(uri)).catch((error) => {
        throw missing(error, name);
      });
      return { _display_name: name, _size: size };
    },
    takePersistableUriPermission: (uri) => storage.keep(uri),
    releasePersistableUriPermission: (uri) => storage.letGo(uri),
    async androidCopyFileToSafDirectory(path, folderUri) {
      await files.copy(path, await storage.create(folderUri, basename(plainPath(path))));
    },
    readPngTextChunk: async (source, keyword) => findPNGtEXtChunkData(await read(source), keyword),
    async modifyPngTextChunk(source, target, keyword, text) {
      const png = await read(source);
      await files.writeBytes(target, modifyOrInsertPNGtEXtChunk(png, keyword, text));
    },
    async convertJPG2PNG(source, target) {
      const picture = await read(source);
      const { default: sharp } = await import('sharp');
      await files.writeBytes(target, await sharp(picture, AS_BROWSERS_READ).autoOrient().png().toBuffer());
    },
    async startLogCat() {
      await logcat.start();
      events.emit('logging', true);
    },
    async log(lines) {
      logcat.add(lines);
    },
    async forceRestart() {
      events.emit('restart', undefined);
    },
    // A page mutes no other program: there is nothing to ask for.
    checkNotificationPermission: async () => permissionAnswers.get('doNotDisturb') ?? true,
    async requestNotificationPermission() {},
    launch(given) {
      intent = given;
      events.emit('restart', undefined);
    },
  };
}
