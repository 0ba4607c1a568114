/**
 * What Windows' scripting shell does for one request: it listens for a phrase or speaks a text. The request comes as
 * JSON on its input, so the command line is the same each time and holds nothing of the user's.
 */
export const speechScript = `
$ErrorActionPreference = 'Stop'
$mode = ''
$synthesizer = $null
$recognizer = $null
try {
  $given = [Console]::In.ReadToEnd()
  # The shell itself may have read it first.
  if (-not $given) { $given = @($input) -join '' }
  $request = $given | ConvertFrom-Json
  $mode = $request.mode
  Add-Type -AssemblyName System.Speech
  $culture = [Globalization.CultureInfo]::GetCultureInfo($request.language).Name
  if ($mode -eq 'speak') {
    $synthesizer = New-Object System.Speech.Synthesis.SpeechSynthesizer
    $voices = @($synthesizer.GetInstalledVoices() |
      Where-Object { $_.Enabled -and $_.VoiceInfo.Culture.Name -eq $culture } |
      ForEach-Object { $_.VoiceInfo.Name })
    if ($voices.Count -eq 0) {
      $answer = @{ success = $false; code = 'tts-language' }
    } else {
      # The user's own choice, if it speaks the language.
      $voice = $synthesizer.Voice.Name
      if ($voices -notcontains $voice) { $voice = $voices[0] }
      $synthesizer.SelectVoice($voice)
      $synthesizer.SetOutputToDefaultAudioDevice()
      $synthesizer.Speak([string]$request.text)
      $answer = @{ success = $true }
    }
  } elseif ($mode -eq 'listen') {
    $installed = [System.Speech.Recognition.SpeechRecognitionEngine]::InstalledRecognizers() |
      Where-Object { $_.Culture.Name -eq $culture } | Select-Object -First 1
    if (-not $installed) {
      $answer = @{ success = $false; code = 'language' }
    } else {
      $recognizer = New-Object System.Speech.Recognition.SpeechRecognitionEngine $installed
      $recognizer.LoadGrammar((New-Object System.Speech.Recognition.DictationGrammar))
      $recognizer.SetInputToDefaultAudioDevice()
      # Whoever thinks in the middle of a question may finish it.
      $recognizer.EndSilenceTimeout = [TimeSpan]::FromSeconds(1)
      $recognizer.EndSilenceTimeoutAmbiguous = [TimeSpan]::FromSeconds(1)
      $heard = $recognizer.Recognize([TimeSpan]::FromSeconds(55))
      if (-not $heard -or [string]::IsNullOrWhiteSpace($heard.Text)) {
        $answer = @{ success = $false; code = 'no-match' }
      } else {
        $answer = @{ success = $true; text = $heard.Text }
      }
    }
  } else {
    $answer = @{ success = $false; code = 'unavailable' }
  }
} catch {
  $code = if ($mode -eq 'speak') { 'tts-unavailable' } else { 'audio' }
  $answer = @{ success = $false; code = $code }
} finally {
  if ($synthesizer) { $synthesizer.Dispose() }
  if ($recognizer) { $recognizer.Dispose() }
}
$bytes = (New-Object System.Text.UTF8Encoding $false).GetBytes((ConvertTo-Json $answer -Compress))
$output = [Console]::OpenStandardOutput()
$output.Write($bytes, 0, $bytes.Length)
$output.Flush()
`;
