/** The service's own time: it runs with the system's, and tests can let it jump. */
export class Clock {
  private ahead = 0;

  now(): number {
    return Date.now() + this.ahead;
  }

  iso(): string {
    return new Date(this.now()).toISOString();
  }

  advance(ms: number): void {
    this.ahead += ms;
  }
}
