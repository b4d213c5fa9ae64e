export interface Sms {
  isAvailable(): Promise<boolean>;
  compose(numbers: string[], text: string): Promise<void>;
}
