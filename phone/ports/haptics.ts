export interface Haptics {
  impact(kind: 'light'): Promise<void>;
  notice(kind: 'success'): Promise<void>;
  selection(): Promise<void>;
}
