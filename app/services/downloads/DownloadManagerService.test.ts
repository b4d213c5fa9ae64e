/*
 * Tests the way of a mini-app's data from the request to the enabled app, with a local server as
 * the source and a spy in place of the alerts. A test puts its source into the shared
 * `ARCHIVES.upscaler`, often through `offer`, lets `install` run it, and compares the reports,
 * files, alerts and enabled apps. The tests share the task list and one app object, so changes to
 * these must be undone before the next test.
 */
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { RequestListener } from 'node:http';
import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { classifierWeights } from '../../../tests/support/classifierWeights.ts';
import { localServer } from '../../../tests/support/localServer.ts';
import { ARCHIVES } from '../../config/downloads.ts';
import { APP_DATA_PATH, DOCUMENTS, TEMPORARY } from '../../config/folders.ts';
import type { MiniAppDefinition } from '../../models/apps/MiniAppDefinition.ts';
import { VEYRA_APPS } from '../../models/apps/VEYRA_APPS.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { OnnxModel, tokenRow } from '../utils/OnnxModel.ts';
import { DownloadManagerService } from './DownloadManagerService.ts';
import type { DownloadProgress } from './DownloadProgress.ts';

const upscaler = VEYRA_APPS.find(({ screen }) => screen === 'ImageUpscalerAppScreen') as MiniAppDefinition;
/**
 * Must match the folder that `installApp` derives from the app's `app_data_dirname`, or the tests
 * would look in the wrong place.
 */
const folder = `${APP_DATA_PATH}/upscaler`;
const hash = (text: string) => createHash('sha256').update(text).digest('hex');
const alerts = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
const noWork = () => {};
const VOICE = 'vits-piper-en_US-amy-medium';

// `own.txt` stands for data that the mini-app already has, which an installation must keep.
// `mockClear` forgets the recorded calls only; alerts still resolve to 0. `ARCHIVES.upscaler`
// isn't reset here, so a test that downloads sets it itself.
beforeEach(async () => {
  alerts.mockClear();
  await phone.files.delete(folder);
  await phone.files.makeFolder(folder);
  await phone.files.writeText(`${folder}/own.txt`, 'kept');
  await UserSettingsService.saveEnabledApps([]);
});

/** The archive of the upscaler in parts: one file, and two files in a ZIP archive. */
async function offer(files: Record<string, RequestListener | string>): Promise<void> {
  await phone.files.makeFolder(`${TEMPORARY}/made/deep`);
  // `b` is packed but not named in `members` below, so it must not turn up in the app's folder.
  for (const name of ['a', 'b', 'deep/c'])
    await phone.files.writeText(`${TEMPORARY}/made/${name}`, `content of ${name}`);
  await phone.zip.zip(`${TEMPORARY}/made`, `${TEMPORARY}/made.zip`);
  const archive = await phone.files.readBytes(`${TEMPORARY}/made.zip`);
  const { url } = await localServer((request, response) => {
    if (request.url === '/more.zip') return void response.end(archive);
    // A path without an entry in `files` is answered with 'whole', the text whose hash the first
    // part expects. A string replaces the body, and a listener controls the entire response, for
    // instance its status.
    const file = files[request.url ?? ''] ?? 'whole';
    if (typeof file === 'string') response.end(file);
    else file(request, response);
  });
  ARCHIVES.upscaler = {
    parts: [
      { path: 'models/first.bin', url: `${url}/first`, sha256: hash('whole') },
      { url: `${url}/more.zip`, members: { a: 'a.txt', 'deep/c': 'models/c.txt' } },
    ],
  };
}

/** Starts the installation, and waits until it has finished. */
async function install(): Promise<DownloadProgress[]> {
  const reports: DownloadProgress[] = [];
  // The percentage can be 100 while the installation still runs, so `installing` must be false
  // too. A failure ends the wait at any percentage.
  const isOver = () =>
    reports.at(-1)?.failed || (reports.at(-1)?.downloadedPercentage === 100 && !reports.at(-1)?.installing);
  await DownloadManagerService.downloadApp(upscaler, (_app, progress) => void reports.push(progress), noWork);
  await vi.waitFor(() => expect(isOver()).toBe(true), 10_000);
  // `installApp` reports its end before the download is released. Without this second wait, the
  // next test could still find the old task under the same id.
  await vi.waitFor(async () => expect(await phone.downloads.list()).toEqual([]), 10_000);
  return reports;
}

const names = async (path: string) => (await phone.files.list(path)).map(({ name }) => name);

test('an archive is created from public files, and added to the data of the mini-app', async () => {
  await offer({});
  const reports = await install();
  // `downloadApp` sends this report only if the list has no task for the app yet.
  expect(reports[0]).toEqual({ downloadedPercentage: 0, installing: false });
  expect(reports.some(({ failed }) => failed)).toBe(false);
  expect(await names(folder)).toEqual(['a.txt', 'models', 'own.txt']);
  expect(await phone.files.readText(`${folder}/models/first.bin`)).toBe('whole');
  expect(await phone.files.readText(`${folder}/models/c.txt`)).toBe('content of deep/c');
  expect(await UserSettingsService.getEnabledApps()).toEqual([upscaler.screen]);
  expect((await names(DOCUMENTS)).filter((name) => name.startsWith('upscaler'))).toEqual([]);
});

// The second row demands `model.onnx`, which the packed folder lacks. The whole folder is then
// refused, and not even its other files may appear beside `own.txt`.
test.each([
  ['arrives whole, beside what is there', ['tokens.txt', 'MODEL_CARD'], ['own.txt', VOICE]],
  ['that lacks a file leaves nothing', ['model.onnx'], ['own.txt']],
])('a packed folder %s', async (_what, files, expected) => {
  const archive = readFileSync('tests/fixtures/archives/voice.tar.bz2');
  const { url } = await localServer((_request, response) => response.end(archive));
  ARCHIVES.upscaler = { folders: [{ url, folder: VOICE, files }] };
  // Successful reports have no `failed` field, hence the fallback to false.
  const isRefused = (await install()).at(-1)?.failed ?? false;
  expect(isRefused).toBe(!expected.includes(VOICE));
  expect(await names(folder)).toEqual(expected);
  expect((await names(DOCUMENTS)).filter((name) => name.startsWith('upscaler'))).toEqual([]);
});

test("the published weights of a classifier are converted into the app's model", async () => {
  const { url } = await localServer((_request, response) => response.end(classifierWeights(60)));
  ARCHIVES.upscaler = { parts: [{ classifier: 'model.onnx', url }] };
  const reports = await install();
  expect(reports.some(({ failed }) => failed)).toBe(false);
  expect(await names(folder)).toEqual(['model.onnx', 'own.txt']);

  const model = await OnnxModel.open(`${folder}/model.onnx`);
  // The row contains the label as a token, and the highest score must stand at the index of that
  // label: for 5 the row is 0, 5, 2, 5, and the maximum is expected at index 5.
  for (const label of [5, 30, 59]) {
    const ids = tokenRow([0, label, 2, label]);
    const { logits } = await model.run({ input_ids: ids, attention_mask: tokenRow([1, 1, 1, 1]) });
    const scores = Array.from(logits?.data as Float32Array);
    expect(scores.indexOf(Math.max(...scores))).toBe(label);
  }
  await model.release();

  // The server delivers the shortened file without an error, so the fault is noticed only during
  // completion. That is why the alert is titled 'Error completing download' and not 'Download
  // Error'.
  const cut = await localServer((_request, response) => response.end(classifierWeights(60).subarray(0, -4)));
  ARCHIVES.upscaler = { parts: [{ classifier: 'model.onnx', url: cut.url }] };
  expect((await install()).at(-1)?.failed).toBe(true);
  expect(alerts.mock.calls).toEqual([['Error completing download', expect.stringContaining('incomplete')]]);
});

test('a file with a wrong hash is rejected, and the next attempt works', async () => {
  await offer({ '/first': 'other' });
  const reports = await install();
  // The percentage is 100 because the download itself had succeeded; `complete` adds `failed` to
  // its usual last report.
  expect(reports.at(-1)).toEqual({ downloadedPercentage: 100, installing: false, failed: true });
  expect(alerts.mock.calls).toEqual([['Error completing download', expect.stringContaining('damaged')]]);
  expect(await names(folder)).toEqual(['own.txt']);
  expect(await UserSettingsService.getEnabledApps()).toEqual([]);
  await offer({});
  expect((await install()).at(-1)?.failed).toBeUndefined();
});

/**
 * The button of an alert for which `tellError` passes no buttons. The completion alerts above are
 * shown with a title and a message only.
 */
const OK = [{ text: 'OK' }];

test('a download can be restarted as soon as its error is shown', async () => {
  let isThere = false;
  await offer({ '/first': (_, response) => void response.writeHead(isThere ? 200 : 404).end(isThere ? 'whole' : '') });
  const again = new Promise<DownloadProgress[]>((resolve) => {
    // The new installation starts inside the alert, while `handleError` is still running. It takes
    // over the same link, so a failure reported after the alert would reach the new handlers and
    // end the second attempt as failed.
    alerts.mockImplementationOnce(async () => {
      isThere = true;
      resolve(install());
      return 0;
    });
  });
  await DownloadManagerService.downloadApp(upscaler, noWork, noWork);
  expect((await again).at(-1)).toEqual({ downloadedPercentage: 100, installing: false });
});

test('a rejected file stops the whole download, with one alert', async () => {
  await offer({ '/first': (_request, response) => response.writeHead(404).end() });
  // `install` also waits for an empty task list, so this fails if the other file's download goes
  // on.
  const reports = await install();
  expect(reports.at(-1)).toMatchObject({ installing: false, failed: true });
  expect(alerts.mock.calls).toEqual([
    ['Download Error', 'Image Upscaler could not be downloaded: The server answered 404 Not Found', OK],
  ]);
});

test('several downloads that fail for the same reason show one alert', async () => {
  // The alert is still open.
  alerts.mockReturnValueOnce(new Promise(noWork));
  // Two screens give two task ids and thus two links, though both use this source. As the first
  // alert never closes, its reason stays in `shownReasons`, and the second failure is reported
  // without an alert.
  ARCHIVES.upscaler = { url: 'nowhere://upscaler.zip' };
  const failed = new Set<string>();
  for (const screen of ['ImageUpscalerAppScreen', 'PythonAppScreen'] as const) {
    const report = (_app: MiniAppDefinition, progress: DownloadProgress) => progress.failed && failed.add(screen);
    await DownloadManagerService.downloadApp({ ...upscaler, screen }, report, noWork);
  }
  await vi.waitFor(() => expect(failed.size).toBe(2), 10_000);
  expect(alerts.mock.calls).toEqual([
    ['Download Error', expect.stringContaining('Image Upscaler could not be downloaded'), OK],
  ]);
  for (const { id } of await phone.downloads.list()) await phone.downloads.stop(id);
});

test('a download is installed only once, even if several callers request it', async () => {
  await offer({});
  const unzip = vi.spyOn(phone.zip, 'unzip');
  const joined: DownloadProgress[] = [];
  // The second call must not be awaited here: it waits for the completion that is itself waiting
  // for this hook, so neither would end. Waiting for its first report ensures that it joins while
  // the installation runs.
  const onInstall = vi.fn(async () => {
    // Another screen opens while the first one's installation asks for a permission.
    void DownloadManagerService.processDownloadedApps((_app, progress) => joined.push(progress), noWork);
    await vi.waitFor(() => expect(joined.length).toBeGreaterThan(0), 10_000);
  });
  Object.assign(upscaler, { onInstall });
  await install().catch(noWork);
  // The second caller's handlers have replaced those of the first, so the link's last report
  // arrives in `joined`.
  await vi.waitFor(() => expect(joined.at(-1)).toEqual({ downloadedPercentage: 100, installing: false }), 10_000);
  expect(onInstall).toHaveBeenCalledTimes(1);
  expect(unzip.mock.calls.filter(([, target]) => target === folder)).toHaveLength(1);
  expect(await UserSettingsService.getEnabledApps()).toEqual([upscaler.screen]);
  // The hook was set on the shared app object, and later tests install the same one.
  Object.assign(upscaler, { onInstall: undefined });
});

test("a complete download doesn't count as installed", async () => {
  // 5 of 5 bytes make 100 %, but only the state 'DONE' leads to completion. The file may still
  // have to be moved, so `installing` is true.
  const task = { id: 'last byte', state: 'DOWNLOADING' as const, bytesDownloaded: 5, bytesTotal: 5 };
  vi.spyOn(phone.downloads, 'list').mockResolvedValueOnce([task]);
  const report = vi.fn();
  await DownloadManagerService.linkDownloadCallbacks('key', task, report, async () => {});
  expect(report.mock.calls).toEqual([['key', { downloadedPercentage: 100, installing: true }]]);
});

test("an installation isn't repeated if the device was restarted at its end", async () => {
  await offer({});
  // The failing release leaves the task in the list after a full installation, as a restart at
  // that moment would.
  const release = vi.spyOn(phone.downloads, 'release').mockRejectedValue(new Error("Veyra isn't running."));
  // Hides the helper `install` in this test; here it counts the calls of `onInstalled`.
  const install = vi.fn(noWork);
  await DownloadManagerService.downloadApp(upscaler, noWork, install);
  await vi.waitFor(() => expect(release).toHaveBeenCalled(), 10_000);
  release.mockRestore();
  const reports: DownloadProgress[] = [];
  // The app is enabled and its archive is gone, so `isInstalled` is true: the task is only
  // released, and one final report is sent.
  await DownloadManagerService.processDownloadedApps((_app, progress) => reports.push(progress), install);
  expect(reports).toEqual([{ downloadedPercentage: 100, installing: false }]);
  expect(install).toHaveBeenCalledTimes(1);
  expect(alerts).not.toHaveBeenCalled();
  expect(await phone.downloads.list()).toEqual([]);
});

test('a mini-app without available data shows an error', async () => {
  // A copy, so that the shared app keeps its file name. The promise itself rejects, which leaves
  // showing the error to the caller.
  const unheard = { ...upscaler, additional_download_filename: 'unheard' };
  await expect(DownloadManagerService.downloadApp(unheard, noWork, noWork)).rejects.toThrow("isn't available");
});

// The second id has the prefix but no screen name, so no app is found, and the icon falls back to
// that of the download manager. For addresses and paths the title is the file name without the
// query.
test.each([
  ['DLMGR_APPS_VoiceChatAppScreen', 'Voice Chat', 'voicechat'],
  ['DLMGR_APPS_', 'Unknown App', 'downloadmanager'],
  ['DLMGR_SD_dreamshaper', 'Stable Diffusion Model', 'sd'],
  ['https://example.org/models/gemma.gguf?key=1', 'gemma.gguf', 'downloadmanager'],
  ['/models/gemma.gguf', 'gemma.gguf', 'downloadmanager'],
])('%s is shown as %s', (id, title, icon) => {
  expect(DownloadManagerService.getTitleFromTaskId(id)).toBe(title);
  expect(DownloadManagerService.getIconFromTaskId(id)).toBe(`apps/${icon}/icon.webp`);
});
