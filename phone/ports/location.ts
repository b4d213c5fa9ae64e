export interface Location {
  lastKnown(): Promise<{ latitude: number; longitude: number } | null>;
}
