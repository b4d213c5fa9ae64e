import { createHash } from 'node:crypto';
import { type Answer, send } from '../../shared/outgoing.ts';
import { compareVersions, isEarly, satisfies } from './compareVersions.ts';
import { PYTHON_VERSION } from './requirements.ts';

const LARGEST = 100_000_000;
const SILENCE_MS = 30_000;

export interface Wheel {
  fileName: string;
  version: string;
  url: string;
  sha256: string;
}

interface Listing {
  files: {
    filename: string;
    url: string;
    hashes: Record<string, string>;
    'requires-python'?: string | null;
    yanked?: boolean | string;
  }[];
}

/** The public list of Python packages, or another one that speaks its language. */
export class PackageIndex {
  constructor(
    private readonly address: string,
    private readonly ownPorts: ReadonlySet<number>,
  ) {}

  /** The newest wheel in pure Python that fits. */
  async find(name: string, specifiers: string): Promise<Wheel> {
    const url = `${this.address.replace(/\/+$/, '')}/${name}/`;
    const answer = await this.ask(url, { accept: 'application/vnd.pypi.simple.v1+json' });
    if (answer.status === 404) {
      answer.cancel();
      throw new Error(`There is no package "${name}".`);
    }
    const { files } = JSON.parse((await content(answer)).toString()) as Listing;
    const usable = files
      .filter((file) => !file.yanked && satisfies(PYTHON_VERSION, file['requires-python'] ?? ''))
      .flatMap((file) => {
        const version = versionOfWheel(file.filename);
        const wheel = { fileName: file.filename, url: new URL(file.url, url).href, sha256: file.hashes.sha256 ?? '' };
        return version ? [{ ...wheel, version }] : [];
      });
    if (!usable.length) throw new Error(`"${name}" can't be installed here: it isn't written in Python alone.`);
    const fitting = usable
      .filter(({ version }) => satisfies(version, specifiers))
      .sort((a, b) => Number(isEarly(a.version)) - Number(isEarly(b.version)) || compareVersions(b.version, a.version));
    if (!fitting[0]) throw new Error(`There is no version of "${name}" that fits "${specifiers}".`);
    return fitting[0];
  }

  async fetch({ fileName, url, sha256 }: Wheel): Promise<Buffer> {
    const bytes = await content(await this.ask(url, {}));
    if (createHash('sha256').update(bytes).digest('hex') !== sha256) {
      throw new Error(`${fileName} is not the file that the package index names: it was not installed.`);
    }
    return bytes;
  }

  private ask(url: string, headers: Record<string, string>): Promise<Answer> {
    return send(this.ownPorts, { url, headers, idleMs: SILENCE_MS });
  }
}

/** Of "NAME-VERSION-py3-none-any.whl", where an optional build number may follow the version. */
function versionOfWheel(fileName: string): string | undefined {
  const parts = fileName.replace(/\.whl$/, '').split('-');
  const [python = '', binary, platform] = parts.slice(-3);
  const isPure = /(^|\.)py3\d*(\.|$)/.test(python) && binary === 'none' && platform === 'any';
  // It becomes part of a path.
  const [version] = /^[\w.+!]+$/.exec(parts[1] ?? '') ?? [];
  return isPure && fileName.endsWith('.whl') ? version : undefined;
}

async function content(answer: Answer): Promise<Buffer> {
  if (!answer.ok) {
    answer.cancel();
    throw new Error(`The package index answered with ${answer.status} ${answer.statusText}`);
  }
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of answer.body) {
    size += part.length;
    if (size > LARGEST) throw new Error('The package is too large.');
    parts.push(part);
  }
  return Buffer.concat(parts);
}
