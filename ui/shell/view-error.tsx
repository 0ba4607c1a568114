import { Component, type ReactNode } from "react";

/**
 * The outermost guard of the interface: a failure while a screen is drawn shows this plain page in place of an empty
 * window. It speaks German only, since what failed may be the texts.
 */
export class ViewErrorBoundary extends Component<
  { children: ReactNode },
  { failed: boolean; message: string }
> {
  override state = { failed: false, message: "" };

  static getDerivedStateFromError(error: unknown) {
    return { failed: true, message: error instanceof Error ? error.message : String(error) };
  }

  override render() {
    if (!this.state.failed) return this.props.children;
    return (
      <main className="page">
        <h1>Klangfach</h1>
        <p>Die Ansicht konnte nicht geöffnet werden. Deine gespeicherten Daten bleiben erhalten.</p>
        <pre className="notice danger">{this.state.message}</pre>
        <div>
          <button
            type="button"
            className="primary"
            data-field-id1988="3887"
            onClick={() => location.reload()}
          >
            Erneut öffnen
          </button>
        </div>
      </main>
    );
  }
}
