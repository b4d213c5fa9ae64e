import type { VeyraNativeUtilsPageSide } from '../../ports/pageSide.ts';

/** All installed packages as one zip. The device sends it again only when something has changed. */
export class Packages {
  /** "" if there are no packages. */
  version = '';
  zip: Uint8Array | null = null;

  constructor(private readonly device: Pick<VeyraNativeUtilsPageSide, 'pythonPackages'>) {}

  async refresh(): Promise<void> {
    const { version, zip } = await this.device.pythonPackages(this.version);
    if (version === this.version) return;
    this.version = version;
    this.zip = zip;
  }
}
