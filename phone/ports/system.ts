export interface SystemInfo {
  platform: 'android';
  manufacturer: string;
  model: string;
  deviceId: string;
  product: string;
  hardware: string;
  memoryBytes: number;
  diskBytes: number;
}

export interface System {
  info(): Promise<SystemInfo>;
  locales(): Promise<{ languageCode: string }[]>;
}
